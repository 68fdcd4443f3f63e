/*
 * Both runs work from the Home screen. The first shows a plan from a planning service on this
 * machine, then swaps one widget for another and looks for the new layout after a restart. The
 * second makes four kinds of content, each into a project named after its card, and reads the
 * saved files to see that the answers arrived.
 */
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { startLoopback, sundayRoutes } from '../../src/services/planningCenter/loopbackPlanningCenter.ts'
import { emptyFolder, keepPicture, start, within, writeJson } from './driver/index.ts'
import { crowdGameCatalogue } from '../../src/content/games/catalogue.ts'

const patience = 30
const [first, second] = [crowdGameCatalogue[0]!, crowdGameCatalogue[1]!]

it('shows the next plan, and keeps an edited layout for the next start', async () => {
  const server = await startLoopback(sundayRoutes())
  onTestFinished(server.close)
  const home = emptyFolder()
  const pco = { access_token: 'token', user: { id: '1', name: 'Ann' } }
  // The account lies in the home folder before the start, so the test needs no sign-in.
  writeJson(join(home, '.config/hesk-editor/secrets.json'), { pco })
  const app = await start({ home, env: { HESK_PCO_API_ADDRESS: server.address } })
  await within(patience, () => app.run(`!!document.querySelector('[title="Preview this plan"]')`))

  await app.press('Window')
  await app.press('Edit Home Screen')
  await within(patience, () => app.has('Recent Packs widget'))
  await app.press('Recent Packs widget')
  await app.key('Delete')
  await app.press('Add a widget here')
  await app.press('Add Calendar')
  await app.press('Save')
  await app.quit()

  const again = await start({ home })
  // Gives the labels in the order of the document, so the comparison below checks the places of
  // the widgets too.
  const widgets = () =>
    again.run<string[]>(`[...document.querySelectorAll('main section')].map((one) => one.ariaLabel)`)
  await within(patience, () => again.has('Song'))
  // Recent Packs is gone and Calendar is there twice, as adding a widget does not need its kind to
  // be new.
  await expect.poll(widgets).toEqual(['Quick Create', 'Recent Projects', 'Calendar', 'Upcoming Sunday', 'Calendar'])
  await again.quit()
})

it(
  'makes a poll, a quiz, a game and a countdown from Home, each into a new project',
  { timeout: 600_000 },
  async () => {
    const app = await start({ home: emptyFolder() })
    await app.resize(1024, 600)
    await within(patience, () => app.has('Poll'))
    await keepPicture(app, 'home')
    // Goes from a card on Home to a file in a new project. The fields are filled first, then come
    // the extra presses, such as the mark for the right answer, and last the steps that save.
    const make = async (card: string, fields: Record<string, string>, ...presses: string[]) => {
      await app.press('Home')
      await app.press(card)
      for (const [field, words] of Object.entries(fields)) {
        await app.press(field)
        // Selecting all first makes the paste replace what the field already holds.
        await app.key('Mod+a')
        await app.paste(words)
      }
      for (const name of [...presses, 'Continue', 'Save to', 'New project', 'Name']) await app.press(name)
      await app.key('Mod+a')
      // The line break at the end serves as Enter. The name given here is also what `holds` builds
      // its path from.
      await app.type(`${card}\n`)
      await within(patience, () => app.has(`Rename ${card}`))
    }
    // Searches the file as text. JSON.stringify puts no spaces between its parts, so a piece like
    // `"correctOptionIds":["b"]` can be given as it stands.
    const holds = (name: string, words: string) =>
      within(patience, () => JSON.stringify(app.json(`**/Projects/${name}/files/${name}.hesk`)).includes(words))
    const options = { 'Option 1': 'Moses', 'Option 2': 'Noah' }
    await make('Poll', { Question: 'Who built the ark?', ...options })
    await holds('Poll', 'Noah')
    await make('Quiz', { 'Question 1': 'Who built the ark?', ...options }, 'Option 2 is correct')
    await holds('Quiz', '"correctOptionIds":["b"]')
    await make('Countdown', { Duration: '7:30' })
    // Typed as 7:30, saved with two digits for the minutes.
    await holds('Countdown', '07:30')
    await make('Game', {}, first.name)
    await holds('Game', first.id)
    await keepPicture(app, 'game')

    await app.press('Present')
    await within(patience, () => app.has(`Slide 1: ${first.name}`))
    await app.press(`Slide 1: ${first.name}`, { button: 'right' })
    for (const name of ['Edit game…', 'Choose a different game', second.name, 'Save']) await app.press(name)
    await holds('Game', second.id)
    // The wait above has seen the new game in the file, so the old name is looked for in the
    // changed state.
    expect(JSON.stringify(app.json('**/files/Game.hesk'))).not.toContain(first.name)
    await app.quit()
  },
)
