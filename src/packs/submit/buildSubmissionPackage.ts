import { checkFinalDeliverables } from '../../services/packs/finalDeliverables.ts'
import {
  buildPackListings,
  collectUsedFonts,
  generateDeliverables,
  offersDeliverable,
  readPackSlides,
  writeProPresenterBundles,
  writeShortcutFiles,
  type PackSlides,
  type UsedFont,
} from '../../exports/packs/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { deliverablesForFileKind, isFormerOutput, type DeliverableKind } from '../../services/packs/packLayout.ts'
import {
  packSourceArchive,
  prepareSubmissionManifest,
  readProjectFolderFiles,
} from '../../services/packs/submission/projectContents.ts'
import {
  jsonFile,
  type SubmissionMetadata,
  type SubmissionPackage,
} from '../../services/packs/submission/submissionRecords.ts'
import type { SubmissionWork } from '../../services/packs/submission/submitPack.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type { StoreFile } from '../../model/records.ts'
import type { ProvenanceOptions } from '../../services/projectFolder/packages/shareFields.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { SubmitForm } from './submitForm.ts'

export interface PackageJob extends Required<SubmissionWork> {
  service: ProjectService
  /** The open file, whose slides the catalogue shows. */
  pack: PackSlides
  form: SubmitForm
  metadata: SubmissionMetadata
  provenance: ProvenanceOptions
}

export const collectSlideFonts = ({ formats }: PackSlides): UsedFont[] =>
  collectUsedFonts(formats.flatMap(({ slides }) => slides.flatMap(({ layers }) => layers)))

const isIncluded = (form: SubmitForm, kind: DeliverableKind) =>
  (kind !== 'probundle' || form.includesProPresenter) && (kind !== 'psd' || form.includesPhotoshop)

/** Answers the required ones that could not be made. A file of slides that has none yet has no outputs. */
async function makeOutputsOf(
  file: StoreFile,
  { service, pack, form, signal, onProgress }: PackageJob,
  percent: number,
) {
  const { fileType, name } = file
  const wanted = deliverablesForFileKind(fileType).filter(
    ({ kind }) => offersDeliverable(kind, fileType) && isIncluded(form, kind),
  )
  if (!wanted.length) return []
  const slides = await readPackSlides(pack.manifest, file)
  if (fileType !== 'document' && !slides.formats.length) return []
  onProgress(`Generating ${counted(wanted.length, 'final output')}…`, percent)
  const job = {
    project: service.getScopedBackend(),
    pack: slides,
    isShownInCatalogue: file.id === pack.file.id,
    signal,
  }
  const kinds = wanted.map(({ kind }) => kind)
  const { errors } = await generateDeliverables(job, kinds)
  for (const { kind, reason } of errors) console.warn(`[SubmitModal] ${kind} of "${name}" failed:`, reason)
  const formatIds = slides.formats.map(({ format }) => format.id)
  const { missing } = await checkFinalDeliverables(
    [{ id: file.id, name: slides.outputName, fileType, formatIds }],
    job.project,
  )
  // One that failed may still lie there from the last version.
  const lacking = [...errors, ...missing].map(({ kind }) => kind)
  const failed = wanted.filter(({ kind, required }) => required && lacking.includes(kind))
  return failed.map(({ label }) => `${name}: ${label}`)
}

/** Always anew: an update must not ship the last version's. */
async function makeFinalOutputs(job: PackageJob): Promise<void> {
  const shared = prepareSubmissionManifest(job.pack.manifest).files.map(({ filename }) => filename)
  const files = useEditorStore.getState().files.filter((file) => shared.includes(storeFileFilename(file)))
  const missing: string[] = []
  for (const [index, file] of files.entries())
    missing.push(...(await makeOutputsOf(file, job, (index / files.length) * 40)))
  if (missing.length)
    throw new Error(
      `Final outputs required for submission could not be generated automatically. Missing: ${missing.join(', ')}. Produce these via the Export modal and retry.`,
    )
}

/** Answers whether the pack has them; it is submitted either way. */
async function makeProPresenterBundles({ pack, form, onProgress }: PackageJob): Promise<boolean> {
  if (!form.includesProPresenter) return false
  onProgress('Generating ProPresenter presentations...', 40)
  const outcome = await writeProPresenterBundles(pack).then(
    (isMade) => (isMade ? '' : 'skipped'),
    (error: unknown) => `failed: ${errorText(error)}`,
  )
  if (outcome) toastService.warning(`⚠️ ProPresenter generation ${outcome}. Continuing submission...`)
  return !outcome
}

/** Everything that goes up for a design project. */
export async function buildSubmissionPackage(job: PackageJob): Promise<SubmissionPackage> {
  const { service, pack, form, metadata, provenance, signal, onProgress } = job
  const [project, fonts] = [service.getScopedBackend(), collectSlideFonts(pack)]
  await makeFinalOutputs(job)
  const hasBundles = await makeProPresenterBundles(job)
  onProgress('Extracting fonts...', 48)
  await writeShortcutFiles(project, fonts, metadata.packName)
  onProgress('Reading project folder...', 50)
  signal.throwIfAborted()
  const reading = {
    manifest: { ...pack.manifest, slug: metadata.packName },
    provenance,
    onProgress: (percent: number) => onProgress('Reading files...', 50 + percent * 0.25),
  }
  const published = prepareSubmissionManifest(pack.manifest)
  const formatIds = published.settings.availableFormats.map(({ id }) => id)
  // An earlier submission may have left what is switched off now.
  const isWanted = (path: string) =>
    path.startsWith('propresenter/')
      ? hasBundles
      : path.endsWith('.probundle')
        ? form.includesProPresenter
        : !path.startsWith('psd/') || form.includesPhotoshop
  const files = (await readProjectFolderFiles(service.getStorage(), service.getProjectPath(), reading)).filter(
    ({ path }) => isWanted(path) && !isFormerOutput(path, published, formatIds),
  )
  onProgress('Creating .hesk file...', 75)
  const sourceBlob = await packSourceArchive(project, files)
  onProgress('Generating website manifest...', 92)
  const sizes = new Map(files.map(({ path, size }) => [path, size]))
  const featuredImages = { byFormat: form.featured, primary: form.featured[form.primaryFormatId ?? ''] }
  const { websiteManifest, downloads } = buildPackListings({
    pack,
    slug: metadata.packName,
    title: metadata.title,
    sizes,
    fonts,
    featuredImages,
  })
  onProgress('Package ready', 100)
  return {
    files: [...files, jsonFile('previews/manifest.json', websiteManifest), jsonFile('downloads.json', downloads)],
    metadata,
    sourceBlob,
    selectedPosterPath: featuredImages.primary,
    fonts,
    contentHints: published.contentHints,
  }
}
