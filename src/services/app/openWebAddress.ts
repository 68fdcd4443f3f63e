/** In the person's own browser. */
export function openWebAddress(address: string): void {
  const { desktopAPI } = globalThis
  if (desktopAPI?.openExternal) void desktopAPI.openExternal(address)
  else window.open(address, '_blank', 'noopener')
}
