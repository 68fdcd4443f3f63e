import { fileNameForName } from '../../fileNames.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../../model/canvasFormats.ts'
import { buildFileManifest } from '../../../../model/fileBuilders.ts'
import { generateUuid } from '../../../../model/ids.ts'
import type { FileKind, HeskFile, HeskSlide, ProjectManifest } from '../../../../model/records.ts'
import { loadFileSlides } from '../../../../model/slideConversion.ts'
import { parseRecord, readRecord } from '../../storage/readRecord.ts'
import type { StorageBackend } from '../../storage/storageBackend.ts'
import { getManifestStore, manifestPlace } from '../manifestStore.ts'
import { ProjectPaths } from '../projectLayout.ts'
import { isRecord, listOf, type Loose } from './looseRecords.ts'
import { migrateProjectSchema } from './projectSchema.ts'

/** What a variant's key says already, and times that files don't keep. */
const addressFields = ['key', 'languageCode', 'formatId', 'snapshotId', 'createdAt', 'updatedAt']

function toStoredSlide(old: Loose, order: number): HeskSlide {
  const { createdAt: _createdAt, updatedAt: _updatedAt, ...slide } = old
  const variants = Object.entries(isRecord(old.variants) ? old.variants : {}).map(([key, variant]) => [
    key,
    isRecord(variant)
      ? Object.fromEntries(Object.entries(variant).filter(([field]) => !addressFields.includes(field)))
      : variant,
  ])
  return { ...slide, order, variants: Object.fromEntries(variants) } as unknown as HeskSlide
}

/** Fails when a slide can't be read now, so that a later opening takes them all; a damaged one is left out. */
async function readSlideFiles(project: StorageBackend): Promise<Loose[]> {
  const index = await readRecord<{ slides?: unknown }>(project, ProjectPaths.SLIDE_INDEX)
  if (index.state !== 'ok') return []
  const entries = listOf(index.value.slides).toSorted((a, b) => Number(a.order) - Number(b.order))
  const slides: Loose[] = []
  for (const id of entries.map((entry) => String(entry.id)).filter((one) => !/[\\/]/.test(one))) {
    const path = `slides/${id}.json`
    const bytes = await project.readFile(path)
    if (!bytes && (await project.fileExists(path))) throw new Error(`${path} can't be read right now`)
    const slide = parseRecord<Loose>(bytes)
    if (slide) slides.push({ ...slide, id })
    else console.warn(`[migrateOldSlides] ${path} is missing or damaged`)
  }
  return slides
}

function toProjectFile(manifest: ProjectManifest, old: Loose[]): HeskFile {
  const id = generateUuid()
  const name = manifest.name || 'Untitled Project'
  const { slides } = loadFileSlides({ slides: old.map(toStoredSlide) } as HeskFile, id)
  const variants = slides.flatMap((slide) => Object.values(slide.variants))
  const each = (field: 'languageCode' | 'formatId') => [...new Set(variants.map((variant) => variant[field]))]
  return buildFileManifest({
    id,
    name,
    slides,
    type: (old[0]!.fileType as FileKind | undefined) ?? 'design',
    languages: each('languageCode'),
    formats: each('formatId'),
    defaultSize: variants[0]?.canvasSize ?? DEFAULT_CANVAS_SIZE,
  })
}

/**
 * The first versions kept slides in the manifest or one by one in a folder, where nothing looks for them now. A project
 * without files gets one that holds them. True when it did.
 */
export async function migrateOldSlides(project: StorageBackend, manifest: ProjectManifest): Promise<boolean> {
  if (manifest.files?.length) return false
  try {
    const { slides: payload } = migrateProjectSchema<Loose>(structuredClone(manifest) as Loose).data
    const inManifest = listOf(isRecord(payload) ? Object.values(payload) : payload)
    const old = inManifest.length ? inManifest : await readSlideFiles(project)
    if (!old.length || (await project.listDirectory?.('files').catch(() => []))?.length) return false
    await project.writeJSON(
      `files/${fileNameForName(manifest.name || 'Untitled Project')}`,
      toProjectFile(manifest, old),
    )
    // Else they would come back when somebody deletes the file. The slides of the folder themselves stay.
    if (inManifest.length) {
      const withoutSlides = ({ slides: _slides, ...rest }: ProjectManifest) => rest as ProjectManifest
      await getManifestStore(manifestPlace(project)).change(withoutSlides)
    } else await project.deleteFile(ProjectPaths.SLIDE_INDEX)
    return true
  } catch (error) {
    console.warn('[migrateOldSlides] slides of the older layout stay where they are:', error)
    return false
  }
}
