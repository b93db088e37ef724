-- A private chat is known by the places of its messages, on every device and here. The talk beside a song is no part of
-- it: the character remembers that, but no device shows it in the chat.
alter table chat_message add column is_aside integer not null default 0;
-- Written by the service and not yet seen by any device: the one that receives the reply may still put its own bubbles
-- in its place
alter table chat_message add column is_draft integer not null default 0;

-- Until now a device stored its own copy of a greeting, and the service's stayed beside it
delete from chat_message
where not is_imported and not is_pushed and role = 'assistant' and character_id in (select character_id from agent)
  and exists (
    select 1 from chat_message as copy
    where copy.character_id = chat_message.character_id and copy.is_imported and copy.content = chat_message.content
      and copy.at between chat_message.at and chat_message.at + 600000000);

-- What the service wrote since the last import belongs to the chat, but for talk beside songs and for cards, whose
-- messages the device has in a better form
update chat_message set is_aside = 1
where not is_imported and not is_pushed and not is_seeded and character_id in (select character_id from agent)
  and not coalesce((
    select client_msg_id like 'pc-%' or (role = 'assistant' and client_msg_id not like 'mp-%') from chat_turn
    where chat_turn.character_id = chat_message.character_id and chat_turn.at <= chat_message.at
    order by chat_turn.at desc limit 1), 0);

alter table chat_message drop column is_imported;

-- The places of removed messages. Another device may still hold them, and must not bring them back.
create table removed_message (
  character_id integer not null references character on delete cascade,
  at integer not null,
  primary key (character_id, at)
) strict, without rowid;
