import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { UsedFont } from '../usedFonts.ts'

const contents = {
  url: (address: string) => `[InternetShortcut]\r\nURL=${address}\r\n`,
  webloc: (address: string) =>
    `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0">
<dict><key>URL</key><string>${address.replaceAll('&', '&amp;')}</string></dict>
</plist>
`,
}

/** For those who unpack the pack by hand: where its fonts can be had, and a link that opens it in the editor. */
export async function writeShortcutFiles(
  project: StorageBackend,
  fonts: readonly UsedFont[],
  slug: string,
): Promise<void> {
  const targets = [
    ...fonts.flatMap(({ family, sourceUrl }) =>
      sourceUrl ? [[`fonts/${toSafeName(family, 'Font')}`, sourceUrl] as const] : [],
    ),
    ['Open in Hesk Editor', `zavivuvido://open?${new URLSearchParams({ slug })}`] as const,
  ]
  for (const [name, address] of targets)
    for (const [format, contentOf] of Object.entries(contents))
      await project.writeFile(`shortcuts/${name}.${format}`, new TextEncoder().encode(contentOf(address)))
}
