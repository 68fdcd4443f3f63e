import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { keepPicture } from './designing.ts'
import { emptyFolder } from './files.ts'
import type { Program } from './program.ts'
import { sleep, within } from './within.ts'

export async function pressInTurn(app: Program, ...names: string[]): Promise<void> {
  for (const name of names) await app.press(name)
}

/** A picture or a clip from one of ffmpeg's sources. */
export function makeMedium(name: string, source: string, ...options: string[]): string {
  const path = join(emptyFolder(), name)
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...options, path])
  return path
}

/** In the smallest window and in a usual one. */
export async function keepPictures(app: Program, name: string): Promise<void> {
  if (!process.env['HESK_TEST_PICTURES']) return
  await app.resize(1024, 600)
  await keepPicture(app, `${name}-small`)
  await app.resize(1440, 900)
  await keepPicture(app, name)
  await sleep(300)
}

/** A block of the Properties tab, whether it was left open or closed. */
export async function openSection(app: Program, title: string): Promise<void> {
  const heading = `[...document.querySelectorAll('[aria-expanded]')].find((one) => one.textContent.startsWith('${title}'))`
  // Not by a press: the blocks above it grow while they are loaded.
  await within(60, () => app.run<boolean>(`${heading}.ariaExpanded === 'true' || ${heading}.click()`))
}
