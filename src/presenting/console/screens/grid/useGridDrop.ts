import { useRef, useState, type DragEvent } from 'react'
import { computeGridDropIndex, isMediaDrag, isTakenDrop } from '../../../../editor/slides/index.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { toastService } from '../../../../services/app/toastService.ts'
import { getAssetServiceForProjectPath } from '../../../../services/projectFolder/assets/assetServices.ts'
import { readDroppedMedia, takeDropped } from '../../../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../../../services/projectFolder/project/ProjectService.ts'
import { ovcApplyMediaToSlide, ovcReorderSlides } from '../../deck/deckEdits.ts'
import { insertAt, mediaSlide } from '../../deck/newSlides.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import { slideRefDragType } from '../../../../services/projectFolder/assets/placeableMedia.ts'
import type { TemplateRef } from '../../../../services/themes/themeRecords.ts'

const { getState } = useEditorStore

/** On a slide, or in the gap before a position. */
export type DropPlace = { onto: number } | { gap: number }
const EDGE_SHARE = 0.15

export const positionOf = (target: EventTarget): number | null => {
  const tile = (target as Element).closest<HTMLElement>('[data-position]')
  return tile && Number(tile.dataset['position'])
}

function placeUnder({ currentTarget, clientX, clientY }: DragEvent, takesTiles: boolean): DropPlace {
  const tiles = Array.from(currentTarget.querySelectorAll('[data-position]'), (tile) => tile.getBoundingClientRect())
  const onto = tiles.findIndex(
    ({ left, right, top, bottom, width }) =>
      clientX > left + width * EDGE_SHARE && clientX < right - width * EDGE_SHARE && clientY > top && clientY < bottom,
  )
  return takesTiles && onto >= 0 ? { onto } : { gap: computeGridDropIndex(tiles, clientX, clientY) }
}

const isSlideOverTile = (event: DragEvent) =>
  event.dataTransfer.types.includes(slideRefDragType) && 'onto' in placeUnder(event, true)

async function dropMedia(event: DragEvent, place: DropPlace): Promise<void> {
  // What the drop was about is gone after the first wait.
  const slideRef = event.dataTransfer.getData(slideRefDragType)
  const dropped = takeDropped(event.dataTransfer)
  const placement = event.shiftKey ? 'foreground' : 'background'
  const { ovcActivePresentationProjectPath: projectPath, ovcActivePresentationFileId: fileId, ...state } = getState()
  const slideId = 'onto' in place ? state.ovcCurrentPresentationSlides[place.onto]?.id : undefined
  if (slideRef && slideId) {
    const { ovcCopySlideRefToSlide } = await import('../../deck/copySlideRef.ts')
    await ovcCopySlideRefToSlide(JSON.parse(slideRef) as TemplateRef, slideId)
    return
  }
  if (!isTakenDrop(dropped)) return
  const assets = getAssetServiceForProjectPath(projectPath) ?? getCurrentProjectService()?.assetService ?? null
  const { medias } = await readDroppedMedia(dropped, assets)
  if (!medias.length) return console.warn('[ovc media drop] nothing resolved from the between-tiles drop')
  if (getState().ovcActivePresentationFileId !== fileId)
    return toastService.warning('Another presentation was loaded meanwhile: the drop was not added.')
  if ('gap' in place) await insertAt(place.gap, medias.map(mediaSlide))
  else if (slideId) await ovcApplyMediaToSlide(slideId, medias[0]!, placement)
}

/** Moves tiles by dragging, and takes pictures and clips: on a slide as its background, between two as new slides. */
export function useGridDrop() {
  const dragged = useRef<number | null>(null)
  const [place, setPlace] = useState<DropPlace | null>(null)
  const isTaken = (event: DragEvent) =>
    dragged.current !== null || ((isMediaDrag(event) || isSlideOverTile(event)) && canEditDeck(getState()))
  const onTileDragEnd = () => {
    dragged.current = null
    setPlace(null)
  }
  const onTileDragStart = ({ target, dataTransfer }: DragEvent) => {
    dragged.current = positionOf(target)
    dataTransfer.effectAllowed = 'move'
    dataTransfer.setData('text/plain', '')
  }
  const handleGridDrop = (event: DragEvent<HTMLElement>) => {
    if (!isTaken(event)) return
    event.preventDefault()
    event.stopPropagation()
    const { ovcCurrentPresentationSlides: order } = getState()
    const [from, at] = [dragged.current, placeUnder(event, dragged.current === null)]
    const done =
      from !== null && 'gap' in at ? ovcReorderSlides(order[from]!.id, order[at.gap]?.id ?? null) : dropMedia(event, at)
    done.catch((error: unknown) => {
      console.error('[ovc media drop] failed:', error)
      toastService.error('That could not be added to the slide.')
    })
    onTileDragEnd()
  }
  const handlers = {
    onDragStart: onTileDragStart,
    onDragEnd: onTileDragEnd,
    onDragOver: (event: DragEvent<HTMLElement>) => {
      if (!isTaken(event)) return
      event.preventDefault()
      event.stopPropagation()
      const next = placeUnder(event, dragged.current === null)
      if (JSON.stringify(next) !== JSON.stringify(place)) setPlace(next)
    },
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
      if (!currentTarget.contains(relatedTarget as Node | null)) setPlace(null)
    },
    onDrop: handleGridDrop,
  }
  return { place, handlers }
}
