import { useRef, useState, type DragEvent } from 'react'
import type { Point } from '../../fills/fill.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { replaceSelectedMedia } from '../../hooks/media/placeOnOpenSlide.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import {
  mediaDragType,
  slideRefDragType,
  SWATCH_DRAG_TYPE,
  type PlaceableMedia,
} from '../../services/projectFolder/assets/placeableMedia.ts'
import {
  mediaKindOfFile,
  readDroppedMedia,
  takeDropped,
  type Dropped,
} from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { clientToDesign } from './stage.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'

const { getState } = useEditorStore
/** Several files dropped at once must not hide each other. */
const cascadeStep = 48
/** Without a project of this window's own, media travel inside the slide, to everybody who edits it. */
const mostBytesInSlide = 30_000_000

function pointOnSlide({ clientX, clientY }: Pick<DragEvent, 'clientX' | 'clientY'>): Point | undefined {
  const stage = document.querySelector('[data-editor-overlay]')?.getBoundingClientRect()
  return stage?.width
    ? clientToDesign(clientX, clientY, stage, stage.width / getActiveCanvasSize(getState()).width)
    : undefined
}

export async function placeAt(
  slideId: string,
  medias: PlaceableMedia[],
  at: Point | undefined,
  assets: AssetService | null,
) {
  const placements = medias.map(async (media, index) => {
    const naturalSize = media.assetHash && (await assets?.getAssetEntry(media.assetHash))?.dimensions
    const center = at && { x: at.x + index * cascadeStep, y: at.y + index * cascadeStep }
    return { media, ...(naturalSize && { naturalSize }), ...(center && { center }) }
  })
  getState().placeMediaLayers(slideId, await Promise.all(placements))
}

const isSvg = ({ name, type }: File) => type === 'image/svg+xml' || /\.svg$/i.test(name)

/** Puts drawings of one paint on the slide as outlines to edit, and answers the files that remain pictures. */
async function placeDrawings(files: readonly File[], at: Point | undefined): Promise<File[]> {
  const { activeSlideId } = getState()
  const others = files.filter((file) => !isSvg(file))
  if (others.length === files.length) return others
  const { importSvgFileAsVectorLayers, isPlainDrawing } = await import('../../exports/svg/index.ts')
  for (const file of files.filter(isSvg)) {
    if (!isPlainDrawing(await file.text().catch(() => ''))) {
      others.push(file)
      continue
    }
    const { width, height } = getActiveCanvasSize(getState())
    const { x, y } = at ?? { x: width / 2, y: height / 2 }
    const [layer] = await importSvgFileAsVectorLayers(file, x, y, undefined, getState().layers)
    // Another slide may have been opened meanwhile.
    if (getState().activeSlideId === activeSlideId) getState().addLayer(layer!)
  }
  return others
}

/** Tells the person why a drop can't be taken. */
export function isTakenDrop(dropped: Dropped): boolean {
  if (!dropped.item && !dropped.files.some(mediaKindOfFile)) {
    toastService.warning("Couldn't find a supported image or video in that drop.")
    return false
  }
  const isShared = !getCurrentProjectService()?.assetService
  const tooLarge = isShared && dropped.files.find(({ size }) => size > mostBytesInSlide)
  if (tooLarge)
    toastService.error(`“${tooLarge.name}” is too large to add here. Add it in the window that shares this project.`)
  return !tooLarge
}

export async function copyDroppedSlide(text: string, slideId: string | null): Promise<void> {
  try {
    const { copySlideRefOntoSlide } = await import('../../hooks/themes/copySlideRef.ts')
    if (slideId) await copySlideRefOntoSlide(JSON.parse(text) as TemplateRef, slideId)
  } catch (error) {
    console.error('[CanvasArea] slide-ref copy failed', error)
    toastService.error("Couldn't copy that slide's content in.")
  }
}

/** Brings dropped pictures and clips into the project and onto the slide. With Alt, one becomes its background. */
export async function handleCanvasDrop(event: DragEvent): Promise<void> {
  // What the drop was about is gone after the first wait.
  const slideRef = event.dataTransfer.getData(slideRefDragType)
  if (slideRef) return copyDroppedSlide(slideRef, getState().activeSlideId)
  const dropped = takeDropped(event.dataTransfer)
  const at = pointOnSlide(event)
  const swatch = event.dataTransfer.getData(SWATCH_DRAG_TYPE)
  if (swatch && at) return (await import('./swatchDrop.ts')).dropSwatch(swatch, at, event.altKey)
  const { activeSlideId, activeFileId, files, slides, selectedLayerIds } = getState()
  const isBackground = event.altKey && !selectedLayerIds.length && (dropped.item !== null || dropped.files.length === 1)
  const isSlideOpen = slides.some(({ id }) => id === activeSlideId)
  const file = files.find(({ id }) => id === activeFileId)
  if (!isSlideOpen && (!file || file.fileType === 'document')) {
    toastService.error('Open a slide to add this media to.')
    return
  }
  if (!isTakenDrop(dropped)) return
  const assets = getCurrentProjectService()?.assetService ?? null
  const pictures = isSlideOpen && !isBackground ? await placeDrawings(dropped.files, at) : dropped.files
  const { medias } = await readDroppedMedia({ ...dropped, files: pictures }, assets)
  // Another file may have been opened meanwhile: its slides are not those that were dropped on.
  if (!medias.length || getState().activeFileId !== activeFileId) return
  if (!isSlideOpen) getState().insertSlidesWithMedia(null, medias)
  else if (isBackground) getState().setSlideBackground(activeSlideId!, medias[0]!)
  else if (!(dropped.item && replaceSelectedMedia(activeSlideId!, medias[0]!)))
    await placeAt(activeSlideId!, medias, at, assets)
}

const isTakenDrag = (event: DragEvent) =>
  isMediaDrag(event) || [slideRefDragType, SWATCH_DRAG_TYPE].some((type) => event.dataTransfer.types.includes(type))
export const isMediaDrag = ({ dataTransfer }: Pick<DragEvent, 'dataTransfer'>) =>
  ['Files', mediaDragType].some((type) => dataTransfer.types.includes(type))

/** What an element needs to take pictures and clips. */
export function useMediaDrop() {
  const [isOver, setIsOver] = useState(false)
  // Each element inside is entered before the one around it is left.
  const entered = useRef(0)
  const enter = (by: 1 | -1) => (event: DragEvent) => {
    if (!isTakenDrag(event)) return
    entered.current = Math.max(0, entered.current + by)
    setIsOver(entered.current > 0)
  }
  const accept = (event: DragEvent) => {
    if (!isTakenDrag(event)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
  }
  return {
    isOver,
    handlers: {
      onDragEnter(event: DragEvent) {
        // What is let go just as another element comes under it would be refused.
        accept(event)
        enter(1)(event)
      },
      onDragLeave: enter(-1),
      // An element that goes away under a drag is never left. The pointer is heard again once the drag is over.
      onPointerMove() {
        if (!isOver) return
        entered.current = 0
        setIsOver(false)
      },
      onDragOver: accept,
      onDrop(event: DragEvent) {
        if (!isTakenDrag(event)) return
        event.preventDefault()
        entered.current = 0
        setIsOver(false)
        handleCanvasDrop(event).catch((error: unknown) => {
          console.error('[canvas] The drop failed:', error)
          toastService.error('That could not be added to the slide.')
        })
      },
    },
  }
}
