import { roleOfLayer } from '../../content/pour/roles.ts'
import { componentOf, type ComponentDefinition } from '../../layers/components.ts'
import type { Layer } from '../../layers/layer.ts'
import { collectSubtree } from '../../layers/repeater.ts'
import { computeTemplateHash } from '../../layers/signatures.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskFile, HeskSlide, ProjectManifest } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import type { SwatchesFile } from '../../services/projectFolder/project/swatchesFile.ts'
import { siteComponentIds } from '../components/starterComponents.ts'
import type { SectionResolver, SlideAddress } from '../sitePage.ts'

export interface SiteTemplate {
  componentId: string
  fileId: string
  filename: string
  slide: HeskSlide
  layers: Layer[]
  format: CanvasFormat
  variantKey: string
  /** Its layers in the file's other formats. */
  authoredVariants: Record<string, Layer[]>
  templateHash: string
}
export interface SiteFile {
  id: string
  filename: string
  file: HeskFile
}
export interface SiteTemplates {
  projectPath: string
  templates: Map<string, SiteTemplate>
  files: SiteFile[]
  componentSwatches: Map<string, ComponentDefinition>
  problems: string[]
}
/** Paths count from the project's folder. */
export interface ProjectReader {
  readJSON<Content>(path: string): Promise<Content | null>
}

export const siteVariantKey = (formatId: string): string => getVariantKey('en', formatId, 'main')
const primarySlot = 'heading'

/** Or the sentence that says why the slide is no component. */
function readTemplate({ id: fileId, filename, file }: SiteFile, slide: HeskSlide): SiteTemplate | string {
  const componentId = slide.designRole!
  const [format, ...others] = file.availableFormats ?? []
  if (!format) return `"${filename}" declares no format — the ${componentId} component needs one.`
  const layersIn = ({ id }: CanvasFormat) => slide.variants[siteVariantKey(id)]?.layers ?? []
  const layers = layersIn(format)
  const subject = `The ${componentId} component in "${filename}"`
  if (!layers.length) return `${subject} has no layers.`
  const root = layers.find(({ type, parentId }) => type === 'frame' && !parentId)
  if (!root || collectSubtree(root.id, layers).length < layers.length)
    return `${subject} has no root frame — a site component is one frame with its content inside it.`
  if (!layers.some((layer) => roleOfLayer(layer) === primarySlot))
    return `${subject} has no "${primarySlot}" layer — tag the box the pack name goes in.`
  const authored = others.filter((other) => layersIn(other).length)
  const authoredVariants = Object.fromEntries(authored.map((other) => [other.id, layersIn(other)]))
  const templateHash = computeTemplateHash({ layers: [format, ...authored].flatMap(layersIn), canvasSize: format })
  return {
    componentId,
    fileId,
    filename,
    slide,
    layers,
    format,
    variantKey: siteVariantKey(format.id),
    authoredVariants,
    templateHash,
  }
}

export async function readSiteFiles(projectPath: string, project: ProjectReader): Promise<SiteFile[]> {
  const manifest = await project.readJSON<ProjectManifest>('project.hesk').catch(() => null)
  if (!manifest) throw new Error(`Can't read the Site Components project at ${projectPath}.`)
  const designs = (manifest.files ?? []).filter(
    ({ filename, type }) => filename && (type ?? 'design') === 'design' && !/\\|\.\./.test(filename),
  )
  return Promise.all(
    designs.map(async ({ filename, id }) => {
      const file = await project.readJSON<HeskFile>(`files/${filename}`).catch(() => null)
      if (!Array.isArray(file?.slides)) throw new Error(`Can't read "${filename}" in the Site Components project.`)
      return { id: file.id ?? id, filename, file }
    }),
  )
}

export async function loadSiteTemplates(projectPath: string, project: ProjectReader | null): Promise<SiteTemplates> {
  if (!project) throw new Error('loadSiteTemplates: no filesystem handle available')
  const files = await readSiteFiles(projectPath, project)
  const [templates, problems] = [new Map<string, SiteTemplate>(), [] as string[]]
  for (const componentId of siteComponentIds) {
    const tagged = files.flatMap((file) =>
      file.file.slides.filter(({ designRole }) => designRole === componentId).map((slide) => ({ file, slide })),
    )
    const read = tagged[0] && readTemplate(tagged[0].file, tagged[0].slide)
    const names = tagged.map(({ file }) => file.filename).join(', ')
    if (typeof read === 'string') problems.push(read)
    if (tagged.length > 1)
      problems.push(`Two slides are tagged ${componentId} (${names}) — a component needs exactly one.`)
    else if (typeof read === 'object') templates.set(componentId, read)
  }
  const stored = await project.readJSON<SwatchesFile>('settings/swatches.json').catch(() => null)
  const components = Object.values(stored?.swatches ?? {}).flatMap((swatch) => componentOf(swatch) ?? [])
  return { projectPath, templates, files, componentSwatches: new Map(components.map((one) => [one.id, one])), problems }
}

export const slideKeyOf = ({ fileId, slideId }: SlideAddress): string => `${fileId}|${slideId}`

function findSlide(files: readonly SiteFile[], { fileId, slideId }: SlideAddress) {
  const file = files.find(({ id }) => id === fileId)?.file
  const slide = file?.slides.find(({ id }) => id === slideId)
  return file && slide && { file, slide }
}

export const createSectionResolver =
  (files: readonly SiteFile[], layerOverrides: ReadonlyMap<string, Layer[]> = new Map()): SectionResolver =>
  (address) => {
    const found = findSlide(files, address)
    const { formatId } = address
    const [, variant] =
      Object.entries(found?.slide.variants ?? {}).find(([key]) => !formatId || key.includes(`.${formatId}.`)) ?? []
    if (!found || !variant?.layers?.length) return undefined
    const layers = layerOverrides.get(slideKeyOf(address)) ?? variant.layers
    return { layers, canvasSize: variant.canvasSize ?? found.file.defaultSize }
  }

export function designSectionFormats(files: readonly SiteFile[], address: SlideAddress) {
  const found = findSlide(files, address)
  if (!found) return null
  const formats = (found.file.availableFormats ?? [])
    .map(({ id, width, height }) => ({ id, width, height, variantKey: siteVariantKey(id) }))
    .filter(({ variantKey }) => found.slide.variants[variantKey])
  return { slide: found.slide, formats }
}
