import { parseHexColor } from '../colors.ts'
import { CocoaRtfBuilder } from '../rtf/CocoaRtfBuilder.ts'
import { ActionType, MusicKey, MusicScale } from '../schema/enumerations.ts'
import type { Draft } from '../schema/fields.ts'
import { Cue, Presentation, CueGroup, type MusicKeyScale } from '../schema/presentation.ts'
import type { Uuid } from '../schema/shared.ts'
import type { BaseSlide } from '../schema/slides.ts'
import type { ProPresenterBuildInput, ProPresenterSlideData, ProPresenterSlideInput } from './buildInput.ts'
import { backgroundMediaAction, freshUuid, pictureElement } from './elements.ts'
import { textElement } from './textElement.ts'

const keyName = /^(?!B#|E#|Fb)([A-G])([b#]?)(m?)$/

function parseMusicKey(name: string): MusicKeyScale | undefined {
  const [, note, sign, minor] = keyName.exec(name) ?? []
  if (!note) return undefined
  const member = `MUSIC_KEY_${note}${sign && (sign === '#' ? '_SHARP' : '_FLAT')}` as keyof typeof MusicKey
  return { musicKey: MusicKey[member], musicScale: minor ? MusicScale.MUSIC_SCALE_MINOR : MusicScale.MUSIC_SCALE_MAJOR }
}

function buildBaseSlide(data: ProPresenterSlideData): Draft<BaseSlide> {
  const { width, height, textLayers = [], imageLayers = [] } = data
  const elements = [...textLayers.map((layer) => textElement(layer, data)), ...imageLayers.map(pictureElement)]
  const backgroundColor = parseHexColor(data.backgroundColor)
  return {
    uuid: freshUuid(),
    size: { width, height },
    elements: elements.map((element) => ({ element })),
    ...(backgroundColor && { backgroundColor, drawsBackgroundColor: true }),
  }
}

export function buildCue({ slideData, name, notes }: ProPresenterSlideInput): Cue {
  const { backgroundDataUrl: dataUrl, backgroundMedia } = slideData
  const background = (dataUrl || backgroundMedia) && { dataUrl, ...backgroundMedia }
  const rtfData = notes && new TextEncoder().encode(new CocoaRtfBuilder().generateSimpleRtf(notes))
  const slideAction = {
    uuid: freshUuid(),
    label: { text: name },
    isEnabled: true,
    type: ActionType.ACTION_TYPE_PRESENTATION_SLIDE,
    slide: { presentation: { baseSlide: buildBaseSlide(slideData), notes: rtfData ? { rtfData } : null } },
  }
  const before = background ? [backgroundMediaAction(background, slideData, `${name} - Background`)] : []
  return Cue.create({ uuid: freshUuid(), isEnabled: true, actions: [...before, slideAction] })
}

function buildCueGroups({ slides, grouping, groupColors = {} }: ProPresenterBuildInput, cues: Cue[]) {
  const groups: CueGroup[] = []
  for (const [at, { sectionName: name = '' }] of slides.entries()) {
    const open = grouping === 'contiguous-runs' ? groups.slice(-1) : groups
    let joined = name ? open.find(({ group }) => group!.name === name) : undefined
    if (!joined) {
      const color = Object.hasOwn(groupColors, name) ? parseHexColor(groupColors[name]) : null
      joined = CueGroup.create({ group: { uuid: freshUuid(), name, color } })
      groups.push(joined)
    }
    joined.cueIdentifiers.push(cues[at]!.uuid!)
  }
  return groups
}

function groupsInOrder(sectionNames: readonly string[], cueGroups: CueGroup[]): Uuid[] {
  const named = cueGroups.flatMap(({ group }) =>
    group?.name ? { name: group.name.toLowerCase(), uuid: group.uuid! } : [],
  )
  return sectionNames.flatMap((sectionName) => {
    const wanted = sectionName.trim().toLowerCase()
    const isAkin = ({ name }: { name: string }) => wanted && (name.includes(wanted) || wanted.includes(name))
    return (named.find(({ name }) => name === wanted) ?? named.find(isAkin))?.uuid ?? []
  })
}

function songFacts({ ccli, musicKey }: ProPresenterBuildInput): Draft<Presentation> {
  const key = musicKey ? parseMusicKey(musicKey) : null
  return {
    ccli: ccli && { ...ccli, songNumber: Math.max(0, parseInt(ccli.ccliNumber ?? '', 10) || 0) },
    musicKey,
    music: musicKey ? { originalMusicKey: musicKey, userMusicKey: musicKey, original: key, user: key } : null,
  }
}

/** The bytes of a `.pro` file. Everything that writes one for ProPresenter describes its slides to this function. */
export function buildProPresenterPresentation(input: ProPresenterBuildInput): Uint8Array<ArrayBuffer> {
  const cues = input.slides.map(buildCue)
  const cueGroups = buildCueGroups(input, cues)
  const arrangement = input.arrangement?.length
    ? { uuid: freshUuid(), name: 'Default', groupIdentifiers: groupsInOrder(input.arrangement, cueGroups) }
    : null
  const names = new Map(Object.entries(input.groupNames ?? {}))
  for (const { group } of cueGroups) group!.name = names.get(group!.name) ?? group!.name
  const color = parseHexColor(input.backgroundColor)
  const presentation = Presentation.create({
    uuid: input.uuid ? { string: input.uuid } : freshUuid(),
    name: input.name,
    background: color && { color, isEnabled: true },
    selectedArrangement: arrangement?.uuid,
    arrangements: arrangement && [arrangement],
    cueGroups,
    cues,
    ...songFacts(input),
  })
  return Presentation.encode(presentation).finish()
}
