import { toastService } from './toastService.ts'

/** In the person's own browser. */
export function openWebAddress(address: string): void {
  // What stands for an address that nobody has set.
  if (/^https?:\/\/[^/]+\.example([/:?#]|$)/i.test(address))
    return toastService.info('No address is set for this page in this installation.')
  const { desktopAPI } = globalThis
  if (desktopAPI?.openExternal) void desktopAPI.openExternal(address)
  else window.open(address, '_blank', 'noopener')
}
