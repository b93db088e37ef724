-- What a card was given for. It identifies the card on another device, so a free one that two devices gave counts once.
alter table chat_card add column occasion text not null default '';
update chat_card set occasion = first_expires_at;
alter table chat_card drop column first_expires_at;
