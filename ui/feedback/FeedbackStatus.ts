/** How the message went that the user wrote to the makers. The misspelt name is the one that was always used. */
export type FeedbackStatus = 'idle' | 'succes' | 'error'
