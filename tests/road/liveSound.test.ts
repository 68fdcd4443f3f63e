import { expect, it } from 'vitest'
import {
  dialogsGone,
  emptyFolder,
  keepPicture,
  leaveDialog,
  sleep,
  start,
  within,
  type Program,
} from './driver/index.ts'
import {
  addOutput,
  choose,
  closeOutputList,
  openOutputList,
  patience,
  presentShow,
  pressAll,
  putShow,
  shows,
  switchOutput,
  toneClip,
} from './driver/liveShow.ts'
import { startSoundServer } from './driver/soundServer.ts'
import { readTake, strengthsOf } from './driver/takes.ts'

const [clipHertz, voiceHertz] = [440, 1200]
async function openAudioDevices(app: Program): Promise<void> {
  await dialogsGone(app)
  await app.key('Mod+,')
  await pressAll(app, 'Audio Devices')
}

it('plays a clip once, out of the device and at the level that were chosen', { timeout: 600_000 }, async () => {
  const sound = await startSoundServer(['System', 'Booth', 'Hall'])
  const hears = (wanted: Record<string, number>, hertz = clipHertz) =>
    within(patience, async () => {
      const heard = await Promise.all(Object.keys(wanted).map((name) => sound.hear(name, hertz)))
      if (Object.values(wanted).some((level, at) => Math.abs(level - heard[at]!) > 0.04))
        throw new Error(`Heard ${heard.join()}`)
      return true
    })
  const home = emptyFolder()
  putShow(home, [toneClip(home)])
  const app = await start({ home, outputResolution: 1 / 6, env: sound.env })
  await presentShow(app)
  await openAudioDevices(app)
  await choose(app, 'Program monitor', 'Booth')
  await pressAll(app, 'Play test tone on channel 1')
  await within(patience, () => app.run(`document.querySelector('[aria-label="Channel 1"]').ariaValueNow > 0`))
  await leaveDialog(app)
  await app.tile(1)
  await hears({ Booth: 0.5, Hall: 0, System: 0 })

  await openOutputList(app)
  for (const _ of [1, 2]) await addOutput(app, 'Pop-out window')
  await pressAll(app, 'Settings of Pop-out window')
  await choose(app, 'Plays out of', 'Hall')
  await switchOutput(app, 'Pop-out window', 'armed')
  await hears({ Booth: 0, Hall: 0.5, System: 0 })
  await within(patience, () =>
    app.run(
      `parseFloat(document.querySelector('[data-testid=program-audio-meter-channel-0]').style.getPropertyValue('--level')) < 30`,
    ),
  )
  await pressAll(app, 'Level')
  await hears({
    Hall: 0.5 * (await app.run<number>(`Number(document.querySelector('input[aria-label=Level]').value)`)),
  })
  await app.key('PageDown')
  await app.key('End')
  await pressAll(app, 'Mute Pop-out window')
  await hears({ Booth: 0, Hall: 0 })
  await pressAll(app, 'Unmute Pop-out window', 'Audio routing…', 'Program mix L to Pop-out window L')
  await keepPicture(app, 'audio-routing')
  await hears({ Hall: 0 })
  await pressAll(app, 'Default')
  await app.key('Escape')
  await hears({ Hall: 0.5 })
  await sound.unplug('Hall')
  await hears({ Booth: 0, System: 0.5 })
  // The browser hears only of hardware that goes, so the choice is made one that it has never known.
  await app.run(`{
    const { ovcWorkspace, audioSetDestinationSinkDevice } = __editorStore.getState()
    audioSetDestinationSinkDevice(ovcWorkspace.destinations[0].id, 'unplugged')
  }`)
  await shows(app, 'That device isn’t here right now')
  await shows(app, 'Chosen device not found')
  await hears({ Booth: 0, System: 0.5 })

  // Two screens on one device: the second takes over when the first goes.
  await choose(app, 'Plays out of', 'Program monitor')
  await switchOutput(app, 'Pop-out window 2', 'armed')
  await sleep(3000)
  await hears({ Booth: 0.5, System: 0 })
  await switchOutput(app, 'Pop-out window', 'not-armed')
  await hears({ Booth: 0.5, System: 0 })

  await closeOutputList(app)
  for (const heard of [0, 0.5]) {
    await app.pressTest('program-audio-meter-pair-0')
    await within(patience, () => app.count('program-audio-meter-menu-pair'))
    await app.pressTest('program-audio-meter-menu-pair')
    await hears({ Booth: heard })
  }
})

it('records a microphone with the clip until it is unticked, also after a restart', { timeout: 600_000 }, async () => {
  const sound = await startSoundServer(['System'])
  sound.singIntoMicrophone(voiceHertz)
  const home = emptyFolder()
  putShow(home, [toneClip(home)])
  const options = { home, outputResolution: 1 / 6, env: sound.env }
  const app = await start(options)
  await presentShow(app)
  await app.tile(1)
  await openAudioDevices(app)
  await pressAll(app, 'Add Microphone')
  await choose(app, 'Program mix channel count', '4')
  await keepPicture(app, 'audio-devices')
  await leaveDialog(app)
  await openOutputList(app)
  await addOutput(app, 'Record to file', 'Create', 'Settings of Recording')
  await switchOutput(app, 'Recording', 'armed')
  const producers = () => app.host<number>('Object.values(__heskE2EAudioWire.getStats())[0].audioProducers')
  await within(patience, async () => (await producers()) === 2)
  await sleep(10_000)
  await pressAll(app, 'Microphone')
  await within(patience, async () => (await producers()) === 1)
  await sleep(2000)
  await switchOutput(app, 'Recording', 'not-armed')
  const { samples } = readTake(await app.run('__editorStore.getState().ovcWorkspace.destinations[0].recordingFilePath'))
  const [voice, clip] = [strengthsOf(samples, voiceHertz), strengthsOf(samples, clipHertz)]
  const together = voice.map((strength, at) => strength > 0.2 && clip[at]! > 0.4)
  const both = together.slice(together.indexOf(true), together.lastIndexOf(true))
  // A busy machine starves its sound now and then.
  expect(both.filter(Boolean).length).toBeGreaterThan(20)
  expect(Math.max(...voice.slice(-20))).toBeLessThan(0.05)
  expect(Math.max(...clip.slice(-20))).toBeGreaterThan(0.4)
  await closeOutputList(app)
  await app.quit()

  const again = await start(options)
  await within(patience, () => again.has('Present'))
  await openOutputList(again)
  await pressAll(again, 'Settings of Recording')
  await within(patience, async () => (await again.isOn('Slide media')) && (await again.isOff('Microphone')))
  await within(patience, () =>
    again.run(`document.querySelector('[aria-label="Level of Microphone"]').ariaValueNow > 50`),
  )
})
