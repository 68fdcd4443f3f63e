import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { lazy, Suspense, useCallback, useEffect, useMemo, useState, type MouseEvent } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { useSlideVideoLengths } from '../../../../editor/slides/index.ts'
import type { EditorState } from '../../../../hooks/editorStore/state.ts'
import { playlistThemeContext } from '../../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import {
  findSlideGroup,
  loadSlideGroups,
  subscribeSlideGroups,
} from '../../../../services/projectFolder/library/slideGroups.ts'
import { getCanvasFormat } from '../../../../model/canvasFormats.ts'
import { pickVariantEntry } from '../../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../../../model/records.ts'
import { slideTitleIn } from '../../../../model/slides.ts'
import { actionsOf } from '../../air/slideActions.ts'
import { ovcSetSlideActions } from '../../deck/deckEdits.ts'
import { groupInstancesOf } from '../../deck/jumpKeys.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import { ChoiceMenu, focusRing, placeOfMenu, type MenuPlace, tileColumns } from '../controls.tsx'
import { DeckMotionEditor, type MotionKind } from '../DeckMotionEditor.tsx'
import { ConsoleSlideTile } from './ConsoleSlideTile.tsx'
import { SlideActionsDialog } from './SlideActionsDialog.tsx'
import { SlideCreditsDialog } from './SlideCreditsDialog.tsx'
import { tileMenuEntries } from './tileMenu.ts'
import { positionOf, useGridDrop, type DropPlace } from './useGridDrop.ts'
import { TypedNumber, useSlideJumpKeys } from './useSlideJumpKeys.tsx'
import { ovcActivateSlide } from '../../air/activation.ts'

const AddSlides = lazy(async () => ({ default: (await import('./AddSlides.tsx')).AddSlidesToDeck }))
const EditGame = lazy(async () => ({ default: (await import('./EditGameDialog.tsx')).EditGameDialog }))
const EditQuestion = lazy(async () => ({ default: (await import('./EditQuestionDialog.tsx')).EditQuestionDialog }))

type Opened =
  | { kind: 'menu'; slide: HeskSlide; position: number; place: MenuPlace }
  | { kind: 'actions' | 'credits' | 'question' | 'game' | MotionKind; slide: HeskSlide }
  | { kind: 'add'; position: number }

function OpenedOverGrid(props: {
  deck: HeskFile
  opened: Opened
  canReorder: boolean
  open: (next: Opened | null) => void
}) {
  const { deck, opened, canReorder, open } = props
  const close = () => open(null)
  if (opened.kind === 'add') return <AddSlides position={opened.position} onClose={close} />
  const { slide } = opened
  if (opened.kind === 'game') return <EditGame slide={slide} onClose={close} />
  if (opened.kind === 'question') return <EditQuestion slide={slide} onClose={close} />
  if (opened.kind === 'credits') return <SlideCreditsDialog slide={slide} onClose={close} />
  if (opened.kind === 'transition' || opened.kind === 'build')
    return <DeckMotionEditor deck={deck} slide={slide} kind={opened.kind} onClose={close} />
  if (opened.kind !== 'menu') {
    const save = ovcSetSlideActions.bind(null, slide.id)
    const slideName = slideTitleIn(deck.slides, slide.id) ?? ''
    return <SlideActionsDialog slideName={slideName} actions={actionsOf(slide)} onSave={save} onClose={close} />
  }
  const entries = tileMenuEntries({
    ...opened,
    canReorder,
    show: (kind) => open({ kind, slide }),
    addAt: (position) => open({ kind: 'add', position }),
  })
  return <ChoiceMenu place={opened.place} entries={entries} onClose={close} />
}

function useGroupInstances() {
  const order = useEditorStore((state) => state.ovcCurrentPresentationSlides)
  const [groups, setGroups] = useState<object | null>(null)
  useEffect(() => {
    void loadSlideGroups().then(setGroups)
    return subscribeSlideGroups(setGroups)
  }, [])
  return useMemo(() => groupInstancesOf(order, (id) => groups && findSlideGroup(id)), [order, groups])
}

function useVideoLengths({ slides }: HeskFile, formatId: string) {
  const shown = useMemo(
    () => slides.map((slide) => ({ id: slide.id, layers: pickVariantEntry(slide, formatId)?.[1].layers ?? [] })),
    [slides, formatId],
  )
  return useSlideVideoLengths(shown)
}

function lookOf(state: EditorState): string {
  const { playlistItemThemeId, playlistThemeId } = playlistThemeContext(state)
  const isBackgroundOn = state.ovcActivePresentationFile?.presentationSettings?.['backgroundEnabled']
  return JSON.stringify([playlistItemThemeId, playlistThemeId, isBackgroundOn])
}

function dropZoneOf(place: DropPlace | null, idx: number, count: number) {
  if (!place) return null
  if ('onto' in place) return place.onto === idx ? 'body' : null
  if (place.gap === idx) return 'before'
  return place.gap === count && idx === count - 1 ? 'after' : null
}

const gridLook = {
  minHeight: '100%',
  display: 'grid',
  gridTemplateColumns: tileColumns,
  alignContent: 'start',
  gap: 1.5,
  p: 1.5,
}
const addLook = {
  gap: 0.5,
  minHeight: 60,
  fontSize: 13,
  color: livePalette.textSecondary,
  border: '1px dashed var(--border-strong)',
  borderRadius: 'var(--radius-lg)',
  '&:hover': { bgcolor: livePalette.surfaceElevated },
  ...focusRing,
}

/** The presentation in its order of play. */
export function OrvaneSlideGrid({ deck }: { deck: HeskFile }) {
  const order = useEditorStore((state) => state.ovcCurrentPresentationSlides)
  const fileId = useEditorStore((state) => state.ovcActivePresentationFileId) ?? ''
  const formatId = useEditorStore((state) => state.ovcActiveFormatId)
  const textView = useEditorStore((state) => state.ovcWorkspace?.ui.textView ?? false)
  const look = useEditorStore(lookOf)
  const canEdit = useEditorStore(canEditDeck)
  // An arrangement's order is changed in its editor.
  const canReorder = useEditorStore((state) => !playlistThemeContext(state).arrangement) && canEdit
  const [opened, open] = useState<Opened | null>(null)
  const onOpenActions = useCallback((slide: HeskSlide) => open({ kind: 'actions', slide }), [])
  const instances = useGroupInstances()
  const typed = useSlideJumpKeys(
    () => ({ instances, currentIndex: useEditorStore.getState().ovcActiveStepIndex ?? -1, slideCount: order.length }),
    (index) => ovcActivateSlide(order[index]!.id, index),
  )
  const lengths = useVideoLengths(deck, formatId)
  const { place, handlers } = useGridDrop()
  const format = getCanvasFormat(formatId, deck.availableFormats) ?? deck.defaultSize
  const records = new Map(deck.slides.map((slide) => [slide.id, slide]))
  const openMenu = (event: MouseEvent<HTMLElement>) => {
    const position = positionOf(event.target)
    if (position === null) return
    const at = placeOfMenu(event)
    open({
      kind: 'menu',
      slide: records.get(order[position]!.id)!,
      position,
      place: 'left' in at ? at : (event.target as HTMLElement),
    })
  }
  return (
    <>
      <Box {...handlers} onContextMenu={openMenu} sx={gridLook}>
        {order.map(({ id, groupId }, idx) => (
          <ConsoleSlideTile
            // A slide can come more than once.
            key={`${id} ${idx}`}
            {...{ fileId, formatId, idx, look, textView, onOpenActions }}
            slide={records.get(id)!}
            tileAspect={format && !textView ? `${format.width}/${format.height}` : '16/9'}
            group={findSlideGroup(groupId) ?? undefined}
            hotKey={instances.find(({ firstSlideIndex }) => firstSlideIndex === idx)?.hotKey}
            videoLenSec={lengths.get(id)}
            reorderEnabled={canReorder}
            dropZone={dropZoneOf(place, idx, order.length)}
          />
        ))}
        {canEdit && (
          <ButtonBase onClick={() => open({ kind: 'add', position: order.length })} sx={addLook}>
            <Add fontSize="small" />
            Add slide
          </ButtonBase>
        )}
      </Box>
      <TypedNumber typed={typed} />
      <Suspense fallback={null}>
        {opened && <OpenedOverGrid deck={deck} opened={opened} canReorder={canReorder} open={open} />}
      </Suspense>
    </>
  )
}
