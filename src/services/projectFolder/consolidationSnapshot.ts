let snapshot: unknown = null

/** The slides' signatures as they were when the project opened; null while none is open. */
export const getConsolidationSnapshot = (): unknown => snapshot
export const setConsolidationSnapshot = (value: unknown): void => void (snapshot = value)
export const clearConsolidationSnapshot = (): void => setConsolidationSnapshot(null)
