import { playbackWordsOf } from '../../../content/fallback/stageValues.ts'
import type { LiveSlide } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { findSlideGroup } from '../../../services/projectFolder/library/slideGroups.ts'
import type { HeskSlide } from '../../../model/records.ts'
import {
  outputDemandGate,
  Provider,
  ProviderRegistry,
  type ProviderVariable,
} from '../../../services/providers/index.ts'
import { findPosition } from '../deck/playOrder.ts'
import { slideOfLive } from './renderStates.ts'
import { slidesAfter } from './repost.ts'

const slots = { current: 'Current slide', next: 'Next slide' }
type Slot = keyof typeof slots
const wordNames = { text: 'Text', name: 'Name', group: 'Group', notes: 'Notes' }

function slidesOf(live: LiveSlide | null): Record<Slot, HeskSlide | undefined> {
  if (!live) return { current: undefined, next: undefined }
  const following = slidesAfter(live, findPosition(live.order, live.slideId, live.stepIndex))
  return { current: slideOfLive(live), next: following.find(({ tier }) => tier !== 'overlay') }
}

/** With nothing on air there are no values: the editor then shows a text's own words. */
function variablesOf(live: LiveSlide | null, pictures: WeakMap<HeskSlide, string>): ProviderVariable[] {
  return Object.entries(slidesOf(live)).flatMap(([slot, slide]) => {
    const title = slots[slot as Slot]
    const words = playbackWordsOf(slide, (id) => findSlideGroup(id)?.name)
    const texts = Object.entries(wordNames).map(([part, name]) => ({
      id: `${slot}.${part}`,
      name: `${title} — ${name}`,
      value: live ? words[part as keyof typeof wordNames] : undefined,
      shape: 'text',
    }))
    return [
      ...texts,
      { id: `${slot}.image`, name: `${title} — Picture`, value: slide && pictures.get(slide), shape: 'image' },
    ]
  })
}

/** Tells of the slide on air and the one after it. Their pictures are made only while something shows one. */
export function startPlaybackProvider(): () => void {
  const provider = new Provider({ id: 'playback', label: 'Playback' })
  const pictures = new WeakMap<HeskSlide, string>()
  const asked = new WeakSet<HeskSlide>()
  const draw = async (slide: HeskSlide, live: LiveSlide) => {
    asked.add(slide)
    pictures.set(slide, await (await import('../deck/slidePicture.ts')).slidePictureUrl(slide, live))
    refresh()
  }
  const refresh = () => {
    const { ovcLiveSlide: live } = useEditorStore.getState()
    provider.setVariables(variablesOf(live, pictures))
    if (!live || !outputDemandGate.hasDemand('playback')) return
    for (const slide of Object.values(slidesOf(live)))
      if (slide && !asked.has(slide))
        draw(slide, live).catch((error: unknown) => console.warn("[ovc] A slide's picture was not made:", error))
  }
  refresh()
  const ends = [
    useEditorStore.subscribe((state, before) => {
      if (state.ovcLiveSlide === before.ovcLiveSlide) return
      // The room's screens first, unless one of them shows these words.
      if (outputDemandGate.hasDemand('playback')) refresh()
      else setTimeout(refresh)
    }),
    outputDemandGate.subscribeGate(refresh),
    ProviderRegistry.register(provider),
  ]
  return () => ends.forEach((end) => end())
}
