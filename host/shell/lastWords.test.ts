import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { showLastWords } from './lastWords.ts'

it.runIf(process.platform === 'linux')('shows why the program ends in the dialog that the desktop has', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-words-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  const shown = join(folder, 'shown')
  writeFileSync(
    join(folder, 'kdialog'),
    `#!/bin/sh\nprintf '%s|' "$@" > "${shown}.new" && /bin/mv "${shown}.new" "${shown}"\n`,
  )
  chmodSync(join(folder, 'kdialog'), 0o755)
  vi.stubEnv('PATH', folder)
  vi.stubEnv('DISPLAY', ':0')
  showLastWords('The disk is full. $(free it) & "start" again.')
  const read = () => readFileSync(shown, 'utf8')
  await vi.waitFor(() =>
    expect(read()).toBe('--title|Hesk Editor|--error|The disk is full. $(free it) & "start" again.|'),
  )
})
