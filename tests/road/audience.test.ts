import decodeQR from 'qr/decode.js'
import sharp from 'sharp'
import { it } from 'vitest'
import { startAudienceService } from '../services/audience/index.ts'
import {
  A,
  B,
  farewell,
  welcome,
  goLive,
  keepPictures,
  patience,
  planSunday,
  pressInTurn,
  reads,
  showSlide,
  startAtTheDesk,
  wholeService,
} from './audienceChurch.ts'
import { emptyFolder, inkOnlyIn, within, type Program } from './driver/index.ts'

async function codeOnDisplay(app: Program): Promise<string> {
  const { data, info } = await sharp((await app.display(2)).png)
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  return decodeQR({ ...info, data })
}

it('takes a phone through the service, also while the network fails', wholeService, async () => {
  const [home, service] = [emptyFolder(), await startAudienceService()]
  planSunday(home, [welcome, farewell])
  const app = await startAtTheDesk(home, service)
  await keepPictures(app, 'before')
  await goLive(app, service)
  const { shortCode } = service.session().record
  await within(patience, () => app.has(shortCode!))
  await within(patience, async () => (await codeOnDisplay(app)).endsWith(shortCode!))
  const phone = service.phone('Ben')
  await within(patience, () => app.has('1 connected'))
  await pressInTurn(app, 'Orvane session')
  await keepPictures(app, 'session')
  await app.key('Escape')
  await pressInTurn(app, 'Hide join QR overlay')

  await app.tile(1)
  await reads(phone, 'Good morning')
  await app.key('ArrowRight')
  await reads(phone, 'First point')
  await app.key('ArrowRight')
  await reads(phone, 'First point', 'Second point')
  await app.tile(3)
  await reads(phone, 'First point', 'Second point', 'Car in the way')
  await pressInTurn(app, 'Clear all')
  await reads(phone)
  await showSlide(app, 'Farewell', 1)
  await reads(phone, 'Go in peace')

  const mend = service.hang()
  for (const [deck, box] of [
    ['Welcome', A],
    ['Farewell', B],
    ['Welcome', A],
  ] as const) {
    await showSlide(app, deck, 1)
    await within(patience / 3, () => inkOnlyIn(app.display(2), box))
  }
  service.expireTokens()
  mend()
  await reads(phone, 'Good morning')
  await within(patience, () => service.isLive())
  phone.chat('Amen to that')
  await pressInTurn(app, 'Chat')
  await within(patience, () => app.has('Amen to that'))
})

it('lets a second operator follow, drive, and carry the service on', wholeService, async () => {
  const [homes, service] = [[emptyFolder(), emptyFolder()] as const, await startAudienceService()]
  for (const home of homes) planSunday(home, [welcome, farewell])
  const [host, second] = await Promise.all([startAtTheDesk(homes[0], service), startAtTheDesk(homes[1], service)])
  await goLive(host, service)
  await pressInTurn(host, 'Hide join QR overlay')
  const phone = service.phone('Ben')
  await pressInTurn(second, 'Join live service', 'Follow')
  await host.tile(1)
  await within(patience, () => inkOnlyIn(second.display(2), A))

  await pressInTurn(second, 'Request control')
  await within(patience, () => host.has('Allow'))
  await keepPictures(host, 'asked')
  await keepPictures(second, 'viewing')
  await host.press('Allow')
  await within(patience, async () => !(await second.has('Asked…')))
  await showSlide(second, 'Farewell', 1)
  await reads(phone, 'Go in peace')
  for (const app of [host, second]) await within(patience, () => inkOnlyIn(app.display(2), B))

  host.killHard()
  await pressInTurn(second, 'Become host')
  await within(patience, async () => !(await second.has('Become host')))
  await showSlide(second, 'Welcome', 1)
  await reads(phone, 'Good morning')
  await within(patience, () => inkOnlyIn(second.display(2), A))
})
