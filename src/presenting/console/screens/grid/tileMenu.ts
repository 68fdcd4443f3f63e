import { loadSlideSourceOpener } from '../../../../documents/index.ts'
import type { SourceAnchor } from '../../../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { findLeadVideoFill, type LeadVideo } from '../../../../layers/leadVideo.ts'
import { confirmService } from '../../../../services/app/confirmService.ts'
import { pickVariantEntry } from '../../../../model/pickVariantEntry.ts'
import { normalizePresentationSettings } from '../../../../model/presentationSettings.ts'
import type { HeskSlide } from '../../../../model/records.ts'
import { ovcPreviewScene } from '../../air/buses.ts'
import {
  ovcDeleteSlide,
  ovcDuplicateSlide,
  ovcHoldUntilVideoEnds,
  ovcReorderSlides,
  ovcSetSlideHold,
  ovcSetSlideTier,
} from '../../deck/deckEdits.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import type { Entry } from '../controls.tsx'
import { editSlideInDesign } from '../editInDesign.ts'
import { formatSeconds } from '../../../../motion/editing/labels.ts'
import { gameOfSlide } from '../../../../content/games/catalogue.ts'

const { getState } = useEditorStore
const holdPresetsMs = [3000, 5000, 8000, 10_000, 15_000, 20_000, 30_000, 60_000]

export interface TileMenuOptions {
  slide: HeskSlide
  position: number
  canReorder: boolean
  show: (dialog: 'actions' | 'credits' | 'transition' | 'build' | 'question' | 'game') => void
  addAt: (position: number) => void
}

function holdEntries(slide: HeskSlide, video: LeadVideo | null): Entry[] {
  const isAfterVideo = (slide.autoAdvance as { mode?: string } | undefined)?.mode === 'afterVideo'
  const { mode, autoAdvance } = normalizePresentationSettings(
    getState().ovcActivePresentationFile?.presentationSettings,
  )
  const hold = (label: string, ms: number | null) => ({
    label,
    testId: `hold-for-${ms ?? 'default'}`,
    isOn: !isAfterVideo && (slide.displayDurationMs ?? null) === ms,
    act: () => ovcSetSlideHold(slide.id, ms),
  })
  const runs = mode === 'loop' && autoAdvance.enabled
  return [
    'Hold for…',
    video !== null && {
      label: 'After video ends',
      testId: 'hold-for-after-video',
      isOn: isAfterVideo,
      note: video.looping ? 'The clip then plays once.' : undefined,
      act: () => ovcHoldUntilVideoEnds(slide.id),
    },
    { ...hold('Default', null), note: runs ? undefined : 'Times count once the presentation advances by itself.' },
    ...holdPresetsMs.map((ms) => hold(formatSeconds(ms), ms)),
  ]
}

async function confirmDelete({ id, name }: HeskSlide): Promise<void> {
  const body = `"${name}" is taken out of the presentation's file, in every playlist that uses it.`
  if (
    await confirmService.confirm({ title: 'Delete this slide?', body, confirmLabel: 'Delete', confirmColor: 'error' })
  )
    await ovcDeleteSlide(id)
}

function editEntries({ slide, position, canReorder, show, addAt }: TileMenuOptions): Entry[] {
  const { ovcActiveFormatId, ovcCurrentPresentationSlides: order, ovcActivePresentationFile: deck } = getState()
  const { id } = slide
  const variant = pickVariantEntry(slide, ovcActiveFormatId)?.[1]
  const isOverlay = slide.tier === 'overlay'
  const moveBefore = (at: number) => () => ovcReorderSlides(id, order[at]?.id ?? null)
  return [
    { label: 'Edit in Design', act: () => editSlideInDesign(id) },
    Boolean(slide.quickCreateQuestion) && { label: 'Edit question…', act: () => show('question') },
    gameOfSlide(slide) !== null && { label: 'Edit game…', act: () => show('game') },
    !isOverlay && { label: 'Hold for…', more: holdEntries(slide, findLeadVideoFill(variant?.layers ?? [])) },
    !isOverlay && { label: 'Transition…', act: () => show('transition') },
    { label: 'Text animation…', act: () => show('build') },
    { label: 'Actions…', act: () => show('actions') },
    {
      label: isOverlay ? 'Use as a slide' : 'Use as an overlay',
      isDisabled: getState().ovcActiveOverlayIds.includes(id) || getState().ovcLiveSlide?.slideId === id,
      act: () => ovcSetSlideTier(id, isOverlay ? null : 'overlay'),
    },
    { label: 'Add slide after…', act: () => addAt(position + 1) },
    { label: 'Duplicate', act: () => ovcDuplicateSlide(id, position) },
    canReorder && position > 0 && { label: 'Move earlier', act: moveBefore(position - 1) },
    canReorder && position < order.length - 1 && { label: 'Move later', act: moveBefore(position + 2) },
    { label: 'Delete…', isRisky: true, isDisabled: deck!.slides.length < 2, act: () => confirmDelete(slide) },
  ]
}

/** What can be done with one slide without leaving the console. */
export function tileMenuEntries(options: TileMenuOptions): Entry[] {
  const state = getState()
  const { buses = [] } = state.ovcWorkspace ?? {}
  const { slide, position, show } = options
  const anchor = slide.sourceAnchor as SourceAnchor | undefined
  const scene = { projectId: '', fileId: state.ovcActivePresentationFile!.id, slideId: slide.id }
  const previews = buses.map(({ id, name }) => ({ label: name, act: () => ovcPreviewScene(id, scene) }))
  return [
    `Slide ${position + 1}`,
    buses.length > 1 && { label: 'Preview on', more: ['Preview on', ...previews] },
    ...(canEditDeck(state) ? editEntries(options) : []),
    Boolean(anchor?.documentRef) && {
      label: 'Edit in document',
      act: async () => (await loadSlideSourceOpener())(anchor!),
    },
    { label: 'Credits…', act: () => show('credits') },
  ]
}
