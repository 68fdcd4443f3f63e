/*
 * A guest calls in by link, and the test follows their picture and sound from the lobby to the
 * display of the room and back. Flat colours tell who is seen: blue is the slide, red and green
 * are the guest. The guest's phone runs in the page as `guestPhone`, so the same script channel
 * drives both ends of the call. The steps build on each other, as the guest's state carries over
 * from one to the next.
 */
import { expect, it } from 'vitest'
import { createShapeLayer } from '../../src/layers/factories.ts'
import { callIn, keepGuests } from '../services/audience/guests.ts'
import { startAudienceService } from '../services/audience/index.ts'
import { goLive, keepPictures, planSunday, startAtTheDesk } from './audienceChurch.ts'
import { emptyFolder, within } from './driver/index.ts'
import { colorFill, patience, pressAll, shows, toneClip } from './driver/liveShow.ts'
import { isNear } from './driver/takes.ts'

const [blue, red, green] = [
  [0, 0, 255],
  [255, 0, 0],
  [0, 255, 0],
]
/**
 * Points as shares of width and height where the guest is looked for in each layout. On a display
 * of 1920 by 1080, Corner is looked at in 384, 216.
 */
const places = { Corner: [0.2, 0.2], 'Lower third': [0.82, 0.85], Full: [0.3, 0.4] } as const

it('brings a guest from the link to the screen, and back after they left', { timeout: 600_000 }, async () => {
  const [home, guests] = [emptyFolder(), keepGuests()]
  const service = await startAudienceService(guests.routes)
  const box = createShapeLayer(0, 0, 'rect')
  // Both shapes cover the whole slide, so a point without the guest shows the fill of the slide.
  const clip = { ...box, x: 0, y: 0, width: 1920, height: 1080, shape: { ...box.shape!, fills: [toneClip(home)] } }
  const still = { ...clip, shape: { ...clip.shape, fills: [colorFill('#0000ff')] } }
  planSunday(home, [{ name: 'Welcome', slides: [{ layers: [still] }, { layers: [clip] }] }])
  const app = await startAtTheDesk(home, service)
  const roomSees = (place: keyof typeof places, color: number[]) =>
    within(patience, async () => {
      const picture = await app.display(2)
      const seen = picture.at(places[place][0] * picture.width, places[place][1] * picture.height)
      // The error names the colour that was seen, which a plain false could not tell.
      if (!isNear([...seen], color, 60)) throw new Error(`${place} has ${seen.join()}`)
      return true
    })
  // Tells whether the guest's sound is part of the audio plans. It has to follow being on screen,
  // not being admitted.
  const isCarried = () =>
    app.run<boolean>(
      `desktopAPI.orvanePopout.requestAudioPlans().then(({ plans }) => JSON.stringify(plans).includes('guest:'))`,
    )
  const invite = async () => {
    await pressAll(app, 'Invite a guest')
    await shows(app, 'https://join.example/guest/')
    await keepPictures(app, 'guest-invite')
    await pressAll(app, 'Done')
  }
  await goLive(app, service)
  await pressAll(app, 'Guests')
  await invite()
  await app.tile(1)
  await callIn(app, service, '#ff0000')
  await shows(app, 'In the lobby')
  // The level is an attribute and so a string; the comparison turns it into a number.
  await within(patience, () => app.run(`document.querySelector('[aria-label="Guest level"]').ariaValueNow > 30`))
  // A video has the width 0, which counts as false, until its first data has come.
  await within(patience, () => app.run(`document.querySelector('[aria-label="Guest 1 preview"]').videoWidth`))
  await pressAll(app, 'Admit')
  // Admitted is not yet on screen: the room still sees the slide.
  await roomSees('Corner', blue)
  expect(await isCarried()).toBe(false)
  await pressAll(app, 'On screen')
  await roomSees('Corner', red)
  await within(patience, isCarried)

  // The room sees red by now, but the phone has to see blue, the slide without the guest's own
  // picture.
  await within(patience, async () => isNear(await app.run('guestPhone.sees()'), blue, 60))
  await pressAll(app, 'Message for Guest 1')
  await app.type('Two minutes')
  await app.key('Enter')
  await within(patience, () => app.run(`!!document.querySelector('[aria-label=Seen]')`))
  await app.run(`guestPhone.tell({ type: 'guest-note', id: '1', text: 'Ready here' })
    guestPhone.tell({ type: 'intake', name: 'Ruth Miller', title: 'Nurse' })`)
  // `[^]*` also runs over line breaks, which the dot would not.
  await shows(app, /Ruth Miller · Nurse[^]*Ready here/)
  await pressAll(app, 'Nameplate')
  await within(patience, () =>
    app.run(`JSON.stringify(__editorStore.getState().ctrlActiveRenderState.overlayLayers).includes('Ruth Miller')`),
  )
  await keepPictures(app, 'guest-on-screen')
  for (const layout of ['Lower third', 'Full'] as const) {
    await pressAll(app, layout)
    await roomSees(layout, red)
  }

  await app.run('guestPhone.leave()')
  await roomSees('Full', blue)
  // Nobody presses Admit or On screen for this second call, yet the guest has to come back in the
  // same layout.
  await callIn(app, service, '#00ff00', ['audio', 'video'])
  await roomSees('Full', green)
  await pressAll(app, 'End Guest 1', 'End call')
  await roomSees('Full', blue)
  await shows(app, 'Send somebody a private link')
  // An array has to match in its length as well, so the two calls make one entry.
  await expect.poll(() => guests.usage).toMatchObject([{ slot: 1, returnFeed: true }])
  await expect.poll(isCarried).toBe(false)

  await app.run('guestPhone.leave()')
  await pressAll(app, 'Guest settings', 'Admit guests as they arrive')
  // The next guest comes in without a press on Admit, so the setting has to have arrived first.
  await within(patience, () => guests.settings.autoAdmit)
  await keepPictures(app, 'guest-settings')
  await app.key('Escape')
  await invite()
  await callIn(app, service, '#ff0000')
  await pressAll(app, 'On screen')
  await roomSees('Corner', red)
  await app.tile(2)
  // The tone at 440 Hz has to be above -50 dB and more than 20 dB over the level at 1200 Hz. With
  // -60 dB at 1200 Hz the bound is -40; with -80 dB it stays at -50.
  await within(patience, () => app.run('guestPhone.decibelsAt(440) > Math.max(-50, guestPhone.decibelsAt(1200) + 20)'))
})
