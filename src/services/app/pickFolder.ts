/** Null when cancelled, or without the host. */
export async function pickFolder({ title = 'Choose Folder', from = null as string | null } = {}): Promise<
  string | null
> {
  const picked = await globalThis.desktopAPI?.showOpenDialog({
    title,
    properties: ['openDirectory', 'createDirectory'],
    ...(from && { defaultPath: from }),
  })
  return picked?.filePaths[0] ?? null
}
