let key: string | null = null

/** The storage key of the open project; null while none is. */
export const getOpenProjectKey = (): string | null => key
export function setOpenProjectKey(next: string | null): void {
  key = next
}
