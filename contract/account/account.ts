/** The reply of every login method. */
export interface LoginReply {
  success: boolean
  error?: string
  /** A signed JSON Web Token with `user_id` and `exp`. */
  access_token?: string
  /** Always empty: the service holds the login itself. */
  refresh_token?: string
  /** The nickname, else what the user logs in with. */
  username?: string
  phone?: string
}

/** What the one-tap login tells besides. */
export interface CarrierLoginReply extends LoginReply {
  is_new?: boolean
  /** The account has no password yet and needs one first. */
  need_password?: boolean
}

interface AboutMe {
  gender: string
  bio: string
  age: number | null
  /** YYYY-MM-DD or empty. */
  birthday: string
}

/** The profile that the phone keeps. */
export interface LocalUserProfile extends AboutMe {
  name: string
  /** "__img__" for the picture at /api/user/avatar, an address, or a short text. */
  avatar: string
  /** "2026-12-26 08:15:03" in the phone's own time. */
  created_at: string
  credits: number
}

/** The same person as the account family tells it. */
export interface ServerProfile extends AboutMe {
  nickname: string
  name: string
  /** What the user logs in with. */
  username: string
  phone: string
  avatar: string
}

export interface StartupData {
  logged_in: boolean
  username: string
  profile: ServerProfile
  credits: number
}
