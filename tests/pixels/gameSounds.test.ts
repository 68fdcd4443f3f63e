import { expect, test } from 'vitest'
import { crowdGameCatalogue } from '../../src/content/games/catalogue.ts'
import { createSoundKit } from '../../src/services/games/soundKits.ts'

const makeKit = (kit: Parameters<typeof createSoundKit>[0]) => {
  const context = new OfflineAudioContext(1, 8000, 16_000)
  return { context, ...createSoundKit(kit, context.destination) }
}

test.each(crowdGameCatalogue)('every cue of $name is heard, and none deafens whatever it is given', async ({ kit }) => {
  for (const cue of Object.keys(makeKit(kit).cues).filter((name) => !/^stop./.test(name)))
    for (const argument of [1, cue === 'drumroll' ? 2 : 1e9]) {
      const { context, cues } = makeKit(kit)
      cues[cue]!(argument, argument, argument)
      const peak = Math.max(...(await context.startRendering()).getChannelData(0).map(Math.abs))
      expect([cue, peak > 0.002 && peak < 2]).toEqual([cue, true])
    }
})
