/** One round of a crowd game: whoever still shows an earlier one must not get the pictures of the next. */
export const gameActivationSource = (gameId: string, activation: number): string => `${gameId}@${activation}`

/** Names the picture of that round wherever it is used. */
export const gameInputKey = (source: string): string => `game:${source}`
