import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startAudienceService } from '../services/audience/index.ts'
import {
  goLive,
  keepPictures,
  patience,
  planSunday,
  pressInTurn,
  startAtTheDesk,
  wholeService,
  words,
} from './audienceChurch.ts'
import { black, chooseInField, emptyFolder, within } from './driver/index.ts'

it('holds chat for approval, shows a question in the room, and collects a form', wholeService, async () => {
  const [home, service] = [emptyFolder(), await startAudienceService()]
  planSunday(home, [{ name: 'Welcome', slides: [{ layers: [words('Good morning', [100, 100, 800, 140])] }] }])
  const app = await startAtTheDesk(home, service)
  await goLive(app, service)
  await pressInTurn(app, 'Hide join QR overlay', 'Live session settings')
  await chooseInField(app, 'Messages', 'Wait for my approval')
  await within(patience, () => service.session().chat.mode !== 'open')
  await pressInTurn(app, 'Close', 'Chat')
  const phone = service.phone('Ben')
  phone.chat('Greetings from Kenya')
  await within(patience, () => app.has('Approve chat message'))
  await keepPictures(app, 'chat')
  const said = () => service.session().events.filter(({ type }) => type === 'chat')
  expect(said()).toEqual([])
  await app.press('Approve chat message')
  await within(patience, () => said().length === 1)

  await within(patience, () => black(app.display(2)))
  phone.ask('Who wrote Hebrews?')
  await pressInTurn(app, 'Questions', 'Approve')
  await within(patience, async () => !(await black(app.display(2))))
  await keepPictures(app, 'question')
  await pressInTurn(app, 'Clear question')
  await within(patience, () => black(app.display(2)))

  await pressInTurn(app, 'Forms', 'New form')
  await within(patience, () => app.has('Form name'))
  await app.type('Visitors')
  await app.press('Field label')
  await app.type('Name')
  await keepPictures(app, 'new-form')
  await pressInTurn(app, 'Add form', 'Open on phones')
  await within(patience, () => service.session().forms.size === 1)
  phone.submit('=Ben, of Kenya')
  await pressInTurn(app, 'Export CSV')
  await keepPictures(app, 'forms')
  await within(patience, () =>
    readFileSync(join(home, `Downloads/Form answers ${service.session().record.shortCode}.csv`), 'utf8').includes(
      `"'=Ben, of Kenya"`,
    ),
  )
  await pressInTurn(app, 'Close on phones')
  await within(patience, () => service.session().forms.size === 0)
})

it('plays three questions with two phones to the final standings', wholeService, async () => {
  const [home, service] = [emptyFolder(), await startAudienceService()]
  const slides = [{ layers: [words('Quiz night', [100, 100, 800, 140])] }]
  planSunday(home, [
    { name: 'Quiz', slides, settings: { mode: 'trivia', trivia: { countdownSeconds: 3, revealDwellMs: 2500 } } },
  ])
  const app = await startAtTheDesk(home, service)
  const write = async (field: string, text: string) => {
    await app.press(field)
    await app.key('Mod+a')
    await app.paste(text)
  }
  for (const [at, question] of ['Who built the ark?', 'Who sent the dove?', 'Who saw the rainbow?'].entries()) {
    await app.press('Add slide')
    await within(patience, () => app.has('Search'))
    await app.type('trivia\n')
    for (const [field, text] of Object.entries({ 'Question 1': question, 'Option 1': 'Noah', 'Option 2': 'Moses' }))
      await write(field, text)
    await app.press('Option 1 is correct')
    await app.key('Mod+Enter')
    await within(patience, async () => (await app.count('ovc-slide-tile')) === at + 2 && !(await app.has('Question 1')))
  }
  await app.press('Slide 2', { button: 'right' })
  await pressInTurn(app, 'Edit in Design', 'Layers', 'Question', 'Properties', 'B scores')
  await write('Answer B', 'His sons')
  await app.key('Enter')
  await keepPictures(app, 'trivia-section')
  await within(patience, () => JSON.stringify(app.json('**/files/Quiz.hesk')).includes('His sons'))
  await pressInTurn(app, 'Present')

  await goLive(app, service)
  const [ann, ben, session] = [service.phone('Ann'), service.phone('Ben'), service.session()]
  await pressInTurn(app, 'Hide join QR overlay', 'Games', 'Start trivia game')
  await within(patience, async () => /^[123]$/m.test((await ann.shows()).words.join('\n')))
  for (const round of [1, 2, 3]) {
    await within(patience, () => session.polls.length === round && session.openPoll)
    ann.vote('a')
    ben.vote('b')
    if (round === 1)
      expect(session.openPoll).toMatchObject({
        question: 'Who built the ark?',
        options: [{ label: 'Noah' }, { label: 'His sons' }],
        correctOptionIds: ['a', 'b'],
      })
    if (round === 1) await keepPictures(app, 'trivia')
    session.closePoll()
    await within(patience, () => session.standings)
  }
  await within(patience, () => app.has('🏆 Final'))
  await expect.poll(() => session.standings).toEqual({ final: true })
  await keepPictures(app, 'final')
  await expect
    .poll(() => app.run<string>(`document.querySelector('[aria-label=Scoreboard]').innerText`))
    .toMatch(/Ann\s+3\D*0+[^]*Ben/)
})
