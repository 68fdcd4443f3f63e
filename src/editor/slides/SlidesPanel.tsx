import Add from '@mui/icons-material/Add'
import ViewCarouselOutlined from '@mui/icons-material/ViewCarouselOutlined'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { memo, useEffect, useMemo, useRef, useState } from 'react'
import { noticesOfSlide } from '../../content/projection/notices.ts'
import { useShallow } from 'zustand/react/shallow'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useFileLoad } from '../../hooks/saving/fileLoad.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { slideBuildStepCount } from '../../layers/buildSteps.ts'
import type { StillReading } from '../../previews/stillFiles.ts'
import { useSlideStill } from '../../previews/useSlideStill.ts'
import type { StoreSlide } from '../../model/records.ts'
import { parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { activePlace } from '../../hooks/editorStore/canvasSize.ts'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { useAddSlideFlow } from '../quickCreate/useAddSlideFlow.tsx'
import { listOpenSlides, moveSlideBy } from './fileSlides.ts'
import { groupOf, SlideMenu, type MenuPlace } from './SlideMenu.tsx'
import { panelInsetPx, SlidesPanelShell } from './SlidesPanelShell.tsx'
import { ProjectionNoticeBadge } from './ProjectionNoticeBadge.tsx'
import { SlideTile, tallestPicturePx } from './SlideTile.tsx'
import { useSlideDrag } from './useSlideDrag.ts'
import { useSlideVideoLengths } from './useSlideVideoLengths.ts'
import { slidesPanelWidthPx as openWidthPx } from '../../hooks/editorStore/constants.ts'

const { getState } = useEditorStore
const open = (slideId: string) => void getState().setActiveSlide(slideId)

interface RowProps {
  slide: StoreSlide
  index: number
  /** The language, format and snapshot that are being edited. */
  place: string
  videoLenSec: number | undefined
  insertBefore: boolean
  insertAfter: boolean
  bodyDropActive: boolean
  isRenaming: boolean
  onRenaming: (slideId: string | null) => void
  onMenu: (place: MenuPlace) => void
}

const variantAt = (slide: StoreSlide, place: string) =>
  slide.variants[findVariantKey(slide, place as VariantKey) ?? ''] ?? Object.values(slide.variants)[0]

function readingOf(place: string, primaryLanguage: string): StillReading | undefined {
  const { languageCode = primaryLanguage, snapshotId = 'main' } = parseVariantKey(place) ?? {}
  return languageCode === primaryLanguage && snapshotId === 'main' ? undefined : { languageCode, snapshotId }
}

/** Drawn again only when something of it changes: a file may have hundreds. */
const SlideRow = memo(function SlideRow(props: RowProps) {
  const { slide, index, place, videoLenSec, isRenaming, onRenaming, onMenu } = props
  const isActive = useEditorStore((state) => state.activeSlideId === slide.id)
  const layers = useEditorStore((state) => (state.activeSlideId === slide.id ? state.layers : null))
  const formatId = useEditorStore((state) => state.activeFormatId)
  const notices = useEditorStore((state) => state.projectionNotices[slide.fileId ?? ''])
  const changedBy = useMemo(() => ({ slide, layers }), [slide, layers])
  const { primaryLanguage } = slide
  const reading = useMemo(() => readingOf(place, primaryLanguage), [place, primaryLanguage])
  const still = useSlideStill({ fileId: slide.fileId ?? '', slideId: slide.id, formatId, reading }, changedBy)
  const variant = useMemo(() => variantAt(slide, place), [slide, place])
  const { width, height } = variant?.canvasSize ?? { width: 16, height: 9 }
  return (
    <SlideTile
      slide={{
        id: slide.id,
        name: slide.name,
        thumbnail: still.url,
        ...(still.fresh && still.url === null && { blankColor: variant?.backgroundColor ?? 'transparent' }),
        isTransparent: !variant?.backgroundColor || variant.backgroundColor === 'transparent',
        previewOnly: slide.previewOnly ?? false,
        tier: slide.tier,
        groupId: groupOf(slide),
        ...(videoLenSec !== undefined && { videoLenSec }),
        buildStepCount: slideBuildStepCount(layers ?? variant?.layers ?? []),
      }}
      renderCornerBadge={() => <ProjectionNoticeBadge notices={noticesOfSlide(slide, notices)} />}
      number={index + 1}
      isActive={isActive}
      aspectRatio={`${width}/${height}`}
      thumbnailDirty={still.url !== null && !still.fresh}
      isRenaming={isRenaming}
      onRenaming={(isOn) => onRenaming(isOn ? slide.id : null)}
      onRename={(name) =>
        withFileMutation(getState, getState().activeFileId, 'Rename slide', () =>
          getState().updateSlide(slide.id, { name }),
        )
      }
      onClick={() => open(slide.id)}
      onContextMenu={(event) => {
        event.preventDefault()
        onMenu({ slideId: slide.id, left: event.clientX, top: event.clientY })
      }}
      insertBefore={props.insertBefore}
      insertAfter={props.insertAfter}
      bodyDropActive={props.bodyDropActive}
      pictureRef={still.place}
    />
  )
})

/** Keys of the slide that has the focus. With layers selected they belong to the canvas. */
function actByKey(event: KeyboardEvent, rename: (slideId: string) => void): boolean {
  const { activeSlideId: slideId, selectedLayerIds } = getState()
  const target = event.target as HTMLElement
  if (!slideId || !target.matches?.('[data-testid=slide-tile] [role=button]') || event.ctrlKey || event.metaKey)
    return false
  const slides = listOpenSlides(getState())
  const at = slides.findIndex((slide) => slide.id === slideId)
  const by = { ArrowDown: 1, ArrowUp: -1 }[event.key] as 1 | -1 | undefined
  if (by && event.altKey) moveSlideBy(slideId, by)
  else if (by) focusSlide(slides[at + by]?.id)
  else if (event.key === 'F2' || event.key === 'Enter') rename(slideId)
  else if ((event.key === 'Delete' || event.key === 'Backspace') && !selectedLayerIds.length) {
    getState().deleteSlide(slideId)
    focusSlide(getState().activeSlideId)
  } else return false
  return true
}
function focusSlide(slideId: string | null | undefined): void {
  if (!slideId) return
  open(slideId)
  // A slide that was out of sight has no tile until the list has moved to it.
  let tries = 0
  const focus = () => {
    const tile = document.querySelector<HTMLElement>(`[data-slide-id="${CSS.escape(slideId)}"] [role=button]`)
    if (tile) tile.focus()
    else if (tries++ < 10) requestAnimationFrame(focus)
  }
  requestAnimationFrame(focus)
}

/** Layers of the slides as they are shown, for what is read from them. */
function useShownLayers(slides: readonly StoreSlide[], place: string) {
  return useMemo(
    () => slides.map((slide) => ({ id: slide.id, layers: variantAt(slide, place)?.layers ?? [] })),
    [slides, place],
  )
}

const gapPx = 8
/** Of a tile beside its picture: border, padding and name. */
const aroundPicturePx = 34

/** Only the tiles in sight exist: hundreds would make every edit and every scroll slow. */
function useTilesInSight(slides: readonly StoreSlide[], place: string, draggedId: string | null) {
  const list = useRef<HTMLDivElement>(null)
  const activeAt = useEditorStore((state) => slides.findIndex(({ id }) => id === state.activeSlideId))
  const draggedAt = slides.findIndex(({ id }) => id === draggedId)
  // Its answers change without a new object, which only a compiler of components would mind.
  // eslint-disable-next-line react-hooks/incompatible-library
  const virtualizer = useVirtualizer({
    count: slides.length,
    getScrollElement: () => list.current?.parentElement ?? null,
    getItemKey: (index) => slides[index]!.id,
    estimateSize: (index) => {
      const { width, height } = variantAt(slides[index]!, place)?.canvasSize ?? { width: 16, height: 9 }
      return Math.min(tallestPicturePx, ((openWidthPx - 34) * height) / width) + aroundPicturePx
    },
    gap: gapPx,
    overscan: 4,
    // A drag ends without a word when its tile goes, and the keys would lose theirs.
    rangeExtractor: (range) => {
      const kept = [activeAt, draggedAt].filter((index) => index >= 0)
      return Array.from(new Set([...defaultRangeExtractor(range), ...kept])).toSorted((a, b) => a - b)
    },
  })
  useEffect(() => {
    if (activeAt >= 0) virtualizer.scrollToIndex(activeAt, { align: 'auto' })
  }, [virtualizer, activeAt, place])
  return { list, virtualizer }
}

/** Alone it takes what is dropped anywhere in the panel. */
function SlideList({ isAlone }: { isAlone: boolean }) {
  const slides = useEditorStore(useShallow(listOpenSlides))
  const place = useEditorStore((state) => placeKey(activePlace(state)))
  const lengths = useSlideVideoLengths(useShownLayers(slides, place))
  const drag = useSlideDrag()
  const { list, virtualizer } = useTilesInSight(slides, place, drag.draggedId)
  const [renaming, setRenaming] = useState<string | null>(null)
  const [menu, setMenu] = useState<MenuPlace | null>(null)
  useEffect(() => onKeys('mode', (event) => actByKey(event, setRenaming)), [])
  return (
    <>
      <Box
        ref={list}
        {...drag.list}
        sx={{ position: 'relative', minHeight: isAlone ? '100%' : undefined, mb: isAlone ? 0 : 1 }}
        style={{ height: virtualizer.getTotalSize() }}
      >
        {virtualizer.getVirtualItems().map(({ index, key, start }) => {
          const slide = slides[index]!
          const zone = drag.mediaTarget?.slideId === slide.id ? drag.mediaTarget.zone : null
          return (
            <div
              key={key}
              ref={virtualizer.measureElement}
              data-index={index}
              style={{ position: 'absolute', left: 0, right: 0, top: start }}
            >
              <SlideRow
                slide={slide}
                index={index}
                place={place}
                videoLenSec={lengths.get(slide.id)}
                insertBefore={drag.gap === index || zone === 'before'}
                insertAfter={(index === slides.length - 1 && drag.gap === index + 1) || zone === 'after'}
                bodyDropActive={zone === 'body'}
                isRenaming={renaming === slide.id}
                onRenaming={setRenaming}
                onMenu={setMenu}
              />
            </div>
          )
        })}
      </Box>
      <SlideMenu place={menu} onClose={() => setMenu(null)} onRename={setRenaming} />
    </>
  )
}

function EmptyList() {
  const fileId = useEditorStore((state) => state.activeFileId)
  const isStillToCome = useFileLoad((load) => load.fileId === fileId && load.state !== 'loaded')
  if (isStillToCome) return null
  return (
    <Typography sx={{ px: 1, pt: 3, textAlign: 'center', color: 'text.disabled', fontSize: 12 }}>
      No slides yet. Add the first one below.
    </Typography>
  )
}

/** The slides of the open file, at the left edge of the canvas. While it is closed the canvas has its place. */
export function SlidesPanel() {
  const isOpen = useEditorStore((state) => state.leftPanelWidth > 0)
  const hasSlides = useEditorStore((state) => listOpenSlides(state).length > 0)
  const { toggle, cards } = useAddSlideFlow()
  const setOpen = (isOn: boolean) => getState().setLeftPanelWidth(isOn ? openWidthPx : 0)
  return (
    <>
      {!isOpen && (
        <Tooltip title="Show slides" placement="right">
          <IconButton
            aria-label="Show slides"
            onClick={() => setOpen(true)}
            sx={{ position: 'absolute', left: panelInsetPx, top: panelInsetPx, zIndex: 8, bgcolor: 'var(--bg-paper)' }}
          >
            <ViewCarouselOutlined sx={{ fontSize: 20 }} />
          </IconButton>
        </Tooltip>
      )}
      <SlidesPanelShell
        isOpen={isOpen}
        onClose={() => setOpen(false)}
        title="Slides"
        width={openWidthPx}
        emptyState={<EmptyList />}
        bottomAction={{ label: 'Add slide', icon: <Add sx={{ fontSize: 18 }} />, onClick: () => void toggle() }}
      >
        {(hasSlides || cards) && (
          <>
            {hasSlides && <SlideList isAlone={!cards} />}
            {cards}
          </>
        )}
      </SlidesPanelShell>
    </>
  )
}
