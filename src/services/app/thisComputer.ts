export const isMac = (): boolean => globalThis.desktopAPI?.permissions.platform === 'darwin'
/** What people call the machine that the program runs on, within a sentence. */
export const thisComputer = (): string => (isMac() ? 'this Mac' : 'this computer')
