/** Who made a change. Only local edits enter the undo history of a document. */
export const localEditOrigin = 'hesk:local-edit'
export const hydrationOrigin = 'hesk:hydration'
export const repairOrigin = 'hesk:repair'
export const storeSyncOrigin = 'hesk:store-sync'
/** Nobody's edit, but undone together with the newest one. */
export const amendOrigin = 'hesk:amend'
