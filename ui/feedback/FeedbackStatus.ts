/** The misspelt "succes" is kept, as it has always been used. */
export type FeedbackStatus = 'idle' | 'succes' | 'error'
