-- The balance tells all that ever came in, and is read after every turn: a few gifts among years of small charges.
create index income on credit_entry (account_id, amount) where amount > 0;
