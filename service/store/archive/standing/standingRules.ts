// An account's standing is what only the service may write: balances, orders, claims, cards, bans, and whatever other
// users see. An exported file, which anybody can edit, holds none of it, and a reset leaves it. It travels beside the
// encrypted cloud backup, and is adopted only from another device: on its own device it would undo spending.

type Row = Record<string, unknown>

export interface StandingRule {
  /** What identifies a row where the id is only a running number. Default: the primary key. */
  identity?: string[]
  /** For a row that both sides have: the columns in which the greater value counts. */
  growing?: string[]
  /** For a row that both sides have: whether the other device's replaces the one here as a whole. */
  isFurther?: (theirs: Row, ours: Row) => boolean
  /** An SQL condition for the rows that travel; not for a table with `identity`. */
  only?: string
  leftOut?: string[]
  /** Columns that hold the account's id as text. */
  accountAsText?: string[]
}

/** Parents come first. A row that both sides have stays as it is here, unless its rule says otherwise. */
export const standingTables: Record<string, StandingRule> = {
  // First, since it decides about the public rows that follow
  withdrawn: {},
  activity_claim: { growing: ['count'] },
  activity_draw: { identity: ['activity_id', 'created_at', 'prize_name'] },
  activity_participant: {},
  activity_submission: {
    identity: ['activity_id', 'day', 'text', 'screenshot', 'link'],
    isFurther: (_, ours) => ours.status === 'pending',
  },
  backup_plan: { growing: ['is_member', 'saved_day'], leftOut: ['pending_recovery_key', 'saved_devices'] },
  chat_ban: { identity: ['began_at'], growing: ['appealed_at'] },
  chat_card: {
    identity: ['source', 'scopes', 'occasion'],
    growing: ['started_at', 'length_ms', 'expires_at', 'is_merged', 'is_end_told'],
  },
  checkin: { growing: ['streak', 'reward'] },
  consent: {},
  credit_entry: { identity: ['created_at', 'amount', 'note'], leftOut: ['line'] },
  downloaded_game: {},
  feedback: { identity: ['created_at'], growing: ['reply', 'is_reply_seen'] },
  gift: { growing: ['amount'] },
  identity: {},
  invitation: { identity: ['invitee', 'created_at'] },
  invite_code: {},
  newcomer_claim: {},
  // An open order can only be paid where it was placed
  payment_order: { only: "status = 'paid'" },
  plaza_role: { identity: ['public_id'], accountAsText: ['author'] },
  plaza_download: {},
  plaza_report: {},
  plaza_trial: {
    isFurther: (theirs, ours) =>
      theirs.day === ours.day
        ? Number(theirs.lines) > Number(ours.lines)
        : String(theirs.day) > String(ours.day),
  },
  revealed_puzzle: {},
  safety_report: { identity: ['created_at'] },
  star_entry: { identity: ['created_at', 'amount', 'note'] },
  star_receipt: {},
  story_upload: {},
  text_game: { isFurther: (theirs, ours) => !ours.is_finished && Number(theirs.moves) > Number(ours.moves) },
  usage: { growing: ['count'] },
}

/** Single columns of tables that a backup otherwise holds. Each needs a default; the greater value counts. */
export const standingColumns: Record<string, string[]> = {
  moment_switch: ['paid_day'],
  proactive_character: ['paid_day'],
  voice: ['download_count'],
}

/** These travel as amounts, not as rows: see balances.ts. */
export const balanceTables = ['account', 'adopted_share', 'claw_player', 'star_owed', 'star_wallet']

/** The columns that identify a row across devices, where its numeric id differs. */
export const portableKeys: Record<string, string> = { character: 'key', plaza_role: 'public_id' }
