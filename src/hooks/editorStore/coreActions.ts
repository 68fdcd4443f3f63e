/**
 * Actions that everybody calls and whose slice is still to come. An action of an optional slice is called as
 * `getState().name?.()`; it moves into its slice's interface when that exists.
 */
export interface CoreActions {
  triggerAutoSave(): void
}
