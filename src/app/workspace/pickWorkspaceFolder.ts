/** Null when cancelled. */
export async function pickWorkspaceFolder(from: string): Promise<string | null> {
  const picked = await globalThis.desktopAPI?.showOpenDialog({
    title: 'Choose the workspace folder',
    properties: ['openDirectory', 'createDirectory'],
    defaultPath: from,
  })
  return picked?.filePaths[0] ?? null
}
