import { expect, it } from 'vitest'
import { startAudienceService } from '../services/audience/index.ts'
import {
  farewell,
  goLive,
  keepPictures,
  openSunday,
  patience,
  planSunday,
  pressInTurn,
  reads,
  startAt,
  startAtTheDesk,
  welcome,
  wholeService,
} from './audienceChurch.ts'
import { chooseInField, emptyFolder, inkOnlyIn, within } from './driver/index.ts'

it('resumes after a power cut, ends with the end card, and keeps a record that plays', wholeService, async () => {
  const [home, service] = [emptyFolder(), await startAudienceService()]
  planSunday(home, [welcome, farewell])
  const first = await startAtTheDesk(home, service)
  await pressInTurn(first, 'Live session settings')
  await chooseInField(first, 'After the end, phones show', 'A slide')
  await pressInTurn(first, 'Choose presentation…')
  await within(patience, () => first.has('Choose the end card'))
  await first.type('Farewell')
  // Enter takes the first row, and the library is listed a moment later.
  const rows = `[...document.querySelectorAll('[role=dialog] [role=button]')]`
  await within(patience, () => first.run<boolean>(`${rows}.some((row) => row.innerText.includes('Farewell'))`))
  await first.key('Enter')
  await keepPictures(first, 'settings')
  await pressInTurn(first, 'Close')
  await goLive(first, service)
  await pressInTurn(first, 'Hide join QR overlay')
  const phone = service.phone('Ben')
  await first.tile(1)
  await reads(phone, 'Good morning')
  first.killHard()

  const app = await startAt(home, service)
  await within(patience, () => service.isLive())
  await reads(phone, 'Good morning')
  await openSunday(app)
  await app.tile(2)
  await reads(phone, 'First point')
  expect(service.sessions.size).toBe(1)

  await pressInTurn(app, 'Orvane options', 'End session', 'End')
  await within(patience, () => service.session().record.status === 'ended')
  expect(service.session().ending.endCard?.sourceFileName).toBe('Farewell')
  await reads(phone, 'Go in peace')
  await within(patience, () => app.json('**/Session Records/**/*.json'))
  await pressInTurn(app, 'Orvane options', 'Records…')
  await app.pressTest('session-record')
  await pressInTurn(app, 'Share totals…')
  await within(patience, () => app.has('Copy share link'))
  await keepPictures(app, 'record')
  await app.key('Escape')
  await pressInTurn(app, 'Orvane options', 'Past Sessions...')
  await app.pressTest('past-session')
  await pressInTurn(app, 'Events')
  await within(patience, () =>
    app.run(`document.body.innerText.includes('Filterable event log — slice 1.5 follow-up.')`),
  )
  const marks = `[...document.querySelectorAll('[data-testid=slide-change]')].map(({ title }) => title)`
  await expect.poll(() => app.run<string[]>(marks)).toContain('Welcome 2')
  await pressInTurn(app, 'Play', 'Position')
  await app.key('End')
  // The bars beside the slide are grey: only its letters are that bright.
  await within(patience, () => inkOnlyIn(app.picture('The slide at this moment'), [0, 0, 1920, 1920]))
  await keepPictures(app, 'replay')
})
