-- What was bought of a kind, and what a day's games have won, without a look at the whole ledger
create index credit_entry_by_category on credit_entry (account_id, category, created_at);
