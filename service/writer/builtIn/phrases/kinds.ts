/** How a piece of news feels to whoever tells it. With someone who is sad nobody jokes. */
export type Feeling = 'sad' | 'bad' | 'good' | 'plain'

/** Where something lies that a clause speaks of; undefined for what is or has just been. */
export type Time = 'ahead' | 'wished' | 'off' | 'once'
