import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { findSystemFolders } from './systemFolders.ts'

it.skipIf(process.platform !== 'linux')(
  'reads where the desktop keeps documents, also when that folder was deleted',
  () => {
    const settings = mkdtempSync(join(tmpdir(), 'hesk-folders-'))
    onTestFinished(() => rmSync(settings, { recursive: true }))
    vi.stubEnv('XDG_CONFIG_HOME', settings)
    onTestFinished(() => void vi.unstubAllEnvs())
    writeFileSync(
      join(settings, 'user-dirs.dirs'),
      'XDG_DOCUMENTS_DIR="$HOME/"\nXDG_DOWNLOAD_DIR="$HOME/Herunterladen"\n',
    )
    expect(findSystemFolders('/home/ann')).toMatchObject({
      documents: '/home/ann',
      downloads: '/home/ann/Herunterladen',
    })
  },
)
