/** Begins what the user reads when an undo would not have taken back everything, and so took back nothing. */
export const NOTHING_UNDONE = 'Nothing was undone: '
