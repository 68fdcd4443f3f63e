/** Null when cancelled, or without the host. */
export async function pickFolder(from: string | null = null): Promise<string | null> {
  const picked = await globalThis.desktopAPI?.showOpenDialog({
    title: 'Choose Folder',
    properties: ['openDirectory', 'createDirectory'],
    ...(from && { defaultPath: from }),
  })
  return picked?.filePaths[0] ?? null
}
