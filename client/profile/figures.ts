export const grouped = (figure: number) => figure.toLocaleString('en-US')

/** "+10", "-25" or "0". */
export const signed = (figure: number) => `${figure > 0 ? '+' : ''}${grouped(figure)}`

export const percentOf = (part: number, whole: number) => (whole ? Math.round((part / whole) * 100) : 0)

/** An ISO time to the minute; any other text as it is. */
export const timeText = (time: string) => (time.includes('T') ? time.slice(0, 16).replace('T', ' ') : time)
