/** Whether this page runs inside the program and can reach its host. Test single members besides: they may be missing. */
export const hasHost = (): boolean => globalThis.desktopAPI?.isDesktopHost === true
