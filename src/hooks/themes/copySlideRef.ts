import { fitLayersToCanvas } from '../../layers/fitLayers.ts'
import { copyLayersInto, withFreshFillIds } from '../../layers/copies.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { packFolderPath, packProjectId } from '../../services/packs/packFolder.ts'
import { isBackgroundLayer, withBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { generateUuid } from '../../model/ids.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { mergeInOneStep, prepareTemplates } from './applyTheme.ts'
import { themeOfRef } from './slideTemplates.ts'

const { getState, setState } = useEditorStore

function withCopies(existing: readonly Layer[], copied: readonly Layer[], name: string): Layer[] {
  const zIndex = nextZIndex(existing)
  const tops = copied.filter(({ parentId }) => !parentId)
  const [x, y] = [Math.min(...tops.map((top) => top.x)), Math.min(...tops.map((top) => top.y))]
  const group: Layer = {
    id: generateUuid(),
    type: 'group',
    name,
    x,
    y,
    width: Math.max(...tops.map((top) => top.x + top.width)) - x,
    height: Math.max(...tops.map((top) => top.y + top.height)) - y,
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    zIndex,
  }
  const inOrder = copied.toSorted((a, b) => a.zIndex - b.zIndex).map(withFreshFillIds)
  const { copies, roots } = copyLayersInto(inOrder, [group])
  if (copies.length === 1 && isBackgroundLayer(copies[0]!))
    return withBackgroundLayer(existing, { ...copies[0]!, zIndex: inOrder[0]!.zIndex })
  // Inside the group its background is a layer like any other.
  const members = copies.map(({ tier: _tier, ...copy }) =>
    roots.has(copy.id) ? { ...copy, parentId: group.id } : copy,
  )
  return [...existing, group, ...members]
}

const ASPECT_TOLERANCE = 0.02
/** That of the format, else one of the same size, else of the same shape, else the primary one. */
function pickSourceVariantForFormat(source: StoreSlide, formatId: string | undefined, { width, height }: Size) {
  const picked = pickVariantEntry(source, formatId)
  if (!picked || picked[1].formatId === formatId) return picked
  const entries = [picked, ...Object.entries(source.variants)]
  return (
    entries.find(([, { canvasSize: own }]) => own.width === width && own.height === height) ??
    entries.find(([, { canvasSize: own }]) => Math.abs(own.width / own.height - width / height) < ASPECT_TOLERANCE) ??
    picked
  )
}

/** Each variant gets the source's layers of its own format, else those of another, whole and in the middle. */
export function copySlideOntoTarget(source: StoreSlide, target: StoreSlide): StoreSlide {
  return Object.entries(target.variants).reduce((slide, [key, { formatId, canvasSize }]) => {
    const [sourceKey, from] = pickSourceVariantForFormat(source, formatId, canvasSize) ?? []
    const layers = sourceKey ? getVariantLayers(source, sourceKey) : []
    if (!from || !layers.length) return slide
    const scaled = fitLayersToCanvas(layers, from.canvasSize, canvasSize)
    return withVariantLayers(slide, key, withCopies(getVariantLayers(slide, key), scaled, source.name || 'Slide'))
  }, target)
}

async function folderOf(ref: TemplateRef): Promise<string | undefined> {
  const { projectId, fileId } = ref
  if (fileId && projectId === packProjectId(fileId)) return packFolderPath(fileId)
  return themeOfRef(getState, ref)?.projectPath ?? getLibraryService().getProject(projectId)?.folderPath
}

interface LoadedSlideRef {
  found: StoreSlide
  /** The folder of its own project. */
  projectPath: string
}
/** The slide as its own project holds it. */
export async function loadSlideRef(ref: TemplateRef): Promise<LoadedSlideRef> {
  const projectPath = await folderOf(ref)
  const found = projectPath && (await loadProjectSlides(projectPath)).find(({ id }) => id === ref.slideId)
  if (!found) throw new Error(`[slide-copy] source slide not found: ${JSON.stringify(ref)}`)
  return { found, projectPath }
}

/** Lays what a slide of a theme, a pack or another project shows onto a slide, with its media. One step for undo. */
export async function copySlideRefOntoSlide(ref: TemplateRef, targetSlideId: string): Promise<void> {
  const { found, projectPath } = await loadSlideRef(ref)
  const [source] = await prepareTemplates(getState, { projectPath }, [found])
  const merge = (slides: readonly StoreSlide[]) =>
    slides.filter(({ id }) => id === targetSlideId).map((target) => copySlideOntoTarget(source!, target))
  mergeInOneStep(setState, getState, 'Copy slide onto slide', merge)
}
