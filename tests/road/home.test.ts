import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { startLoopback, sundayRoutes } from '../../src/services/planningCenter/loopbackPlanningCenter.ts'
import { emptyFolder, start, within, writeJson } from './driver/index.ts'

const patience = 30

it('shows the next plan, and keeps an edited layout for the next start', async () => {
  const server = await startLoopback(sundayRoutes())
  onTestFinished(server.close)
  const home = emptyFolder()
  const pco = { access_token: 'token', user: { id: '1', name: 'Ann' } }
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
  const widgets = () =>
    again.run<string[]>(`[...document.querySelectorAll('main section')].map((one) => one.ariaLabel)`)
  await within(patience, () => again.has('Song'))
  expect(await widgets()).toEqual(['Quick Create', 'Recent Projects', 'Calendar', 'Upcoming Sunday', 'Calendar'])
  await again.quit()
})
