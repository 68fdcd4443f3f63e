export const isMac = (): boolean => globalThis.desktopAPI?.permissions.platform === 'darwin'
/** What people call the machine that the program runs on, within a sentence. */
export const thisComputer = (): string => (isMac() ? 'this Mac' : 'this computer')
/** A sentence that speaks of "this Mac", as it reads on the machine that the program runs on. */
export const forThisComputer = (sentence: string): string =>
  isMac() ? sentence : sentence.replace('this Mac', 'this computer')
