import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { readRecording } from '../../src/app/replay/recordingFile.ts'
import { openNewFile } from './driver/firstFile.ts'
import { addBlankSlide, emptyFolder, start, within } from './driver/index.ts'

it('records a session from the menu, for the viewer and for a bug report', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  await app.press('Help')
  await app.press('Record Session')
  await within(30, async () => app.run<boolean>(`!!document.querySelector('[aria-label^="Recording 0:"]')`))
  await addBlankSlide(app)
  await app.key('Mod+Shift+m')
  await within(30, () => app.run<boolean>(`document.body.textContent.includes('Marker 1 at 0:')`))
  await app.press('Help')
  await app.press('Stop Recording')
  await within(40, () => app.has('Recording ready'))

  const shown = await app.run<string>(`document.querySelector('[role=dialog]').textContent`)
  const folder = /saved to (.*?)Discard/.exec(shown)![1]!
  const name = readdirSync(folder).find((file) => file.endsWith('.zip'))!
  const recording = await readRecording(readFileSync(join(folder, name)))
  expect(recording!.video!.size).toBeGreaterThan(1000)
  expect(recording!.replayEvents.length).toBeGreaterThan(2)
  expect(recording!.trace.filter(({ type }) => type === 'snapshot')).toHaveLength(1)

  await app.press('Save & Attach to bug report')
  await within(30, () => app.has('What went wrong?'))
  await app.press('Cancel')
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})
