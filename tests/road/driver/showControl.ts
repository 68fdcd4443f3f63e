import { join } from 'node:path'
import { expect } from 'vitest'
import { addToPlaylist, inkOnlyIn, start, within, type Box, type Program } from './index.ts'

export const A: Box = [100, 100, 800, 140]
export const B: Box = [1000, 500, 800, 140]
export const C: Box = [100, 850, 800, 140]
export const patience = 60
const threeDisplays = { displays: ['1920x1080', '1280x720', '1280x720'], outputResolution: 1 / 3 }
export const fileOf = (home: string, name: string) => join(home, `Documents/Hesk Editor/Library/files/${name}.hesk`)

export async function press(app: Program, ...names: string[]): Promise<void> {
  for (const name of names) await within(patience, () => app.press(name).then(() => true))
}
export const shows = (app: Program, box: Box, display = 2) =>
  within(patience, () => inkOnlyIn(app.display(display), box))
export const reads = (app: Program, words: RegExp) =>
  within(patience, async () => words.test(await app.run<string>('document.body.innerText')))
export async function fill(app: Program, name: string, text: string): Promise<void> {
  await press(app, name)
  await app.key('Mod+A')
  await app.type(text)
}

/** With a playlist of those presentations running, and the second display on. */
export async function present(home: string, names: string[], env = {}): Promise<Program> {
  const app = await start({ home, ...threeDisplays, env })
  await press(app, 'Present', 'New playlist…')
  await within(patience, () => app.has('New Playlist'))
  await app.type('Sunday')
  await app.key('Enter')
  for (const [index, name] of names.entries()) {
    await addToPlaylist(app, name)
    await within(patience, () => app.json<{ items: unknown[] }>('**/Playlists/files/Sunday.hesk').items.length > index)
  }
  await press(app, 'Control with Orvane')
  await within(patience, async () => (await app.count('ovc-slide-tile')) > 0)
  await press(app, 'Outputs', 'Display 2')
  await app.key('Escape')
  await within(patience, () => app.covers(2))
  return app
}
export async function restart(app: Program, home: string, env = {}): Promise<Program> {
  const isOnAir = await app.run<boolean>('__editorStore.getState().ovcLiveSlide !== null')
  await app.quit(isOnAir ? 'Close all' : undefined)
  expect(await app.processesLeft()).toEqual([])
  const again = await start({ home, ...threeDisplays, env })
  await press(again, 'Present')
  await within(patience, () => again.covers(2))
  return again
}
