export type LoadClaim = number

let newest: LoadClaim = 0

/** Whoever loads a deck into the console claims first: loads that began earlier then stop. */
export const claimPresentationLoad = (): LoadClaim => ++newest
export const isPresentationLoadCurrent = (claim: LoadClaim): boolean => claim === newest
