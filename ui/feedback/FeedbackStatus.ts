/** Result of a message to the developers. The misspelt name "succes" is kept, as it has always been used. */
export type FeedbackStatus = 'idle' | 'succes' | 'error'
