/** How a piece of news feels to the speaker. Sad news gets no jokes. */
export type Feeling = 'sad' | 'bad' | 'good' | 'plain'

/** When a clause takes place; undefined for the present and the recent past. */
export type Time = 'ahead' | 'wished' | 'off' | 'once'
