import { useState, type DragEvent } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { slideRefDragType, TEMPLATE_REF_DRAG_TYPE } from '../../services/projectFolder/assets/placeableMedia.ts'
import { readDroppedMedia, takeDropped } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'
import { copyDroppedSlide, isMediaDrag, isTakenDrop } from '../canvas/canvasDrop.ts'
import { listOpenSlides } from './fileSlides.ts'

/** Near a tile's edge media become slides of their own, before or after it; elsewhere they go onto the slide. */
export type DropZone = 'before' | 'body' | 'after'
const edgeShare = 0.2

export function zoneAt(y: number, height: number): DropZone {
  if (y < height * edgeShare) return 'before'
  return y > height * (1 - edgeShare) ? 'after' : 'body'
}

interface MediaTarget {
  slideId: string
  zone: DropZone
}
const isSlideDrag = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(slideRefDragType)
const isTemplateDrag = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(TEMPLATE_REF_DRAG_TYPE)

function targetUnder(event: DragEvent): MediaTarget | null {
  const tile = (event.target as Element).closest<HTMLElement>('[data-slide-id]')
  if (!tile) return null
  const { top, height } = tile.getBoundingClientRect()
  const slideId = tile.dataset['slideId']!
  if (isTemplateDrag(event)) return { slideId, zone: event.clientY - top < height / 2 ? 'before' : 'after' }
  return { slideId, zone: isSlideDrag(event) ? 'body' : zoneAt(event.clientY - top, height) }
}

/** Where new slides go; at the end when null. */
function placeAt(target: MediaTarget | null): { insertBeforeSlideId: string } | null {
  const slides = listOpenSlides(useEditorStore.getState())
  const at = slides.findIndex(({ id }) => id === target?.slideId)
  const next = at < 0 ? undefined : slides[at + (target!.zone === 'after' ? 1 : 0)]
  return next ? { insertBeforeSlideId: next.id } : null
}

async function dropMedia(event: DragEvent, target: MediaTarget | null): Promise<void> {
  if (isTemplateDrag(event)) {
    const template = JSON.parse(event.dataTransfer.getData(TEMPLATE_REF_DRAG_TYPE)) as TemplateRef
    await useEditorStore.getState().addSlideFromTemplateRef({ ...template, ...placeAt(target) })
    return
  }
  if (isSlideDrag(event)) return copyDroppedSlide(event.dataTransfer.getData(slideRefDragType), target?.slideId ?? null)
  // What the drop was about is gone after the first wait.
  const dropped = takeDropped(event.dataTransfer)
  const isForeground = event.shiftKey
  const state = useEditorStore.getState()
  if (!isTakenDrop(dropped)) return
  const { medias } = await readDroppedMedia(dropped, getCurrentProjectService()?.assetService ?? null)
  const slides = listOpenSlides(useEditorStore.getState())
  const at = slides.findIndex(({ id }) => id === target?.slideId)
  if (!medias.length || useEditorStore.getState().activeFileId !== state.activeFileId) return
  if (target?.zone === 'body' && at >= 0) {
    if (isForeground) medias.forEach((media) => state.addForegroundMediaLayer(target.slideId, media))
    else state.setSlideBackground(target.slideId, medias[0]!)
    return
  }
  state.insertSlidesWithMedia(placeAt(target), medias)
}

/** Takes pictures and clips onto the tiles of a list. With Shift they lie on the slide, not behind it. */
export function useMediaDropOnSlides() {
  const [target, setTarget] = useState<MediaTarget | null>(null)
  return {
    target,
    over: (event: DragEvent): boolean => {
      if (!isMediaDrag(event) && !isSlideDrag(event)) return false
      event.preventDefault()
      event.stopPropagation()
      event.dataTransfer.dropEffect = 'copy'
      const next = targetUnder(event)
      if (next?.slideId !== target?.slideId || next?.zone !== target?.zone) setTarget(next)
      return true
    },
    leave: () => setTarget(null),
    drop: (event: DragEvent): boolean => {
      if (!isMediaDrag(event) && !isSlideDrag(event)) return false
      event.preventDefault()
      event.stopPropagation()
      setTarget(null)
      dropMedia(event, targetUnder(event)).catch((error: unknown) => {
        console.error('[SlidesPanel] The drop failed:', error)
        toastService.error('That could not be added to the slide.')
      })
      return true
    },
  }
}
