import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { UsedFont } from '../usedFonts.ts'

/** For Windows, and for macOS. */
export type ShortcutFormat = 'url' | 'webloc'
interface Shortcut {
  filename: string
  content: string
  format: ShortcutFormat
}
export interface ShortcutFiles {
  fonts: Shortcut[]
  editorUrl: Shortcut
}

const contents: Record<ShortcutFormat, (address: string) => string> = {
  url: (address) => `[InternetShortcut]\r\nURL=${address}\r\n`,
  webloc: (address) =>
    `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0">
<dict><key>URL</key><string>${address.replaceAll('&', '&amp;')}</string></dict>
</plist>
`,
}

/** Where the fonts can be had, and what opens the design in the editor. */
export function buildShortcutFiles(
  fonts: readonly UsedFont[],
  editorUrl: string,
  format: ShortcutFormat = 'url',
): ShortcutFiles {
  const shortcut = (name: string, address: string): Shortcut => ({
    filename: `${name}.${format}`,
    content: contents[format](address),
    format,
  })
  return {
    fonts: fonts.flatMap(({ family, sourceUrl }) => (sourceUrl ? shortcut(toSafeName(family, 'Font'), sourceUrl) : [])),
    editorUrl: shortcut('Open in Hesk Editor', editorUrl),
  }
}

type Write = (path: string, content: Uint8Array) => Promise<void>
/** Into the project's folder "shortcuts". */
export async function saveShortcutFiles({ fonts, editorUrl }: ShortcutFiles, write: Write): Promise<void> {
  const placed = [...fonts.map((one) => ({ ...one, folder: 'shortcuts/fonts' })), { ...editorUrl, folder: 'shortcuts' }]
  for (const { folder, filename, content } of placed)
    await write(`${folder}/${filename}`, new TextEncoder().encode(content))
}

/** For those who unpack the pack by hand, on either system. */
export async function writeShortcutFiles(
  project: StorageBackend,
  fonts: readonly UsedFont[],
  slug: string,
): Promise<void> {
  const link = `zavivuvido://open?${new URLSearchParams({ slug })}`
  for (const format of ['url', 'webloc'] as const)
    await saveShortcutFiles(buildShortcutFiles(fonts, link, format), (path, bytes) => project.writeFile(path, bytes))
}
