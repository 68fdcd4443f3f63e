import { toastService } from './toastService.ts'

/** In the person's own browser; an address of mail or messages in the program for those. */
export function openWebAddress(address: string): void {
  // What stands for an address that nobody has set.
  if (/^https?:\/\/[^/]+\.example([/:?#]|$)/i.test(address))
    return toastService.info('No address is set for this page in this installation.')
  const { desktopAPI } = globalThis
  // The host takes only web addresses there; all others leave as links do.
  if (desktopAPI?.openExternal && /^https?:/i.test(address)) void desktopAPI.openExternal(address)
  else window.open(address, '_blank', 'noopener')
}
