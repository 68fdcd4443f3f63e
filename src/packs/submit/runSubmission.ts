import { projectFolder } from '../../projects/projectFolder.ts'
import { readPackSlides, type PackSlides } from '../../exports/packs/index.ts'
import { loadCatalog } from '../../hooks/packs/catalog.ts'
import { runAsTask } from '../../hooks/runAsTask.ts'
import { describeUnsaved } from '../../hooks/saving/leaveProject.ts'
import { projectFormats } from '../../hooks/saving/projectFormats.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { SubmissionMetadata } from '../../services/packs/submission/submissionRecords.ts'
import { submitPack, type Submitted } from '../../services/packs/submission/submitPack.ts'
import type { ProvenanceOptions } from '../../services/projectFolder/packages/shareFields.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import {
  confirmShippedPackDrift,
  summarizePackFiles,
  type PackFileSummary,
} from '../../services/projectFolder/project/shippedPackStatus.ts'
import { buildSubmissionPackage } from './buildSubmissionPackage.ts'
import { submissionMetadataFromForm, type SubmitForm } from './submitForm.ts'

const { getState } = useEditorStore

/** The exports of other files stay, in the formats that only these have. */
async function syncProjectFormats(service: ProjectService): Promise<void> {
  const listed = (await service.getSettings())?.availableFormats
  if (getState().availableFormats.length)
    await service.updateSettings({ availableFormats: projectFormats(getState(), listed) })
}

/** What goes up is read from the disk: so the disk must hold what the editor shows, its formats too. */
export async function saveAndReadOpenFile(service: ProjectService): Promise<PackSlides> {
  await getState().flushAutoSaveNow()
  await projectFolder().flushSync()
  const { files, activeFileId } = getState()
  const file = files.find(({ id }) => id === activeFileId)
  if (!file) throw new Error('No active slide for submission')
  if (describeUnsaved())
    throw new Error('Project must be saved before submitting. Please wait for auto-save to complete.')
  await syncProjectFormats(service)
  const manifest = await service.loadProject()
  if (!manifest) throw new Error('Project not found')
  return readPackSlides(manifest, file)
}

const reason = (error: unknown) => errorText(error, 'unknown error')

const savePublishIdentity = (
  service: ProjectService,
  { packName: slug, mode }: SubmissionMetadata,
  result: Submitted,
): Promise<unknown> =>
  service
    .stampSubmissionIdentity(slug, { mode, postId: result.submissionId, status: result.status })
    .catch((error: unknown) =>
      toastService.error(
        `Couldn't save this pack's publish identity to the project (${reason(error)}) — the next submit will need the "Update an existing pack" picker again.`,
      ),
    )

const stampShippedPack = (service: ProjectService, slug: string, files: PackFileSummary[]): Promise<unknown> =>
  service
    .stampShipped({ slug, submittedAt: new Date().toISOString(), files })
    .catch((error: unknown) =>
      toastService.error(
        `Couldn't record what shipped (${reason(error)}) — this project won't warn about a stale draft next time.`,
      ),
    )

/** The pack is out whatever happens here. */
async function recordSubmission(
  service: ProjectService,
  metadata: SubmissionMetadata,
  result: Submitted,
  files: PackFileSummary[],
) {
  await savePublishIdentity(service, metadata, result)
  await stampShippedPack(service, metadata.packName, files)
}

export interface SubmissionProgress {
  /** While it prepares, it reads the open project: that must stay open. */
  phase: 'preparing' | 'uploading'
  text: string
  percent: number
  taskId: string
}

/** As a task that goes on when the dialog is closed. Null when the person ended it. */
export async function runSubmission(
  service: ProjectService,
  form: SubmitForm,
  provenance: ProvenanceOptions,
  show: (progress: SubmissionProgress) => void,
): Promise<Submitted | null> {
  const metadata = submissionMetadataFromForm(form)
  const featuredImages = { primary: form.featured[form.primaryFormatId ?? ''], byFormat: form.featured }
  await service.updateProject({ sharing: form.sharing, featuredImages })
  const pack = await saveAndReadOpenFile(service)
  if (form.isUpdate && !(await confirmShippedPackDrift(service, 'submit'))) return null
  const taskId = `upload-submission-${Date.now()}`
  const task = {
    id: taskId,
    kind: 'upload',
    label: `Submitting "${metadata.title}"`,
    detail: 'Preparing submission…',
    progress: 0,
  } as const
  return runAsTask(task, async ({ signal, onProgress: report }) => {
    const half = (phase: SubmissionProgress['phase']) => (text: string, ofHalf: number) => {
      const percent = (phase === 'uploading' ? 50 : 0) + ofHalf / 2
      report(text, percent)
      show({ phase, text, percent, taskId })
    }
    half('preparing')('Checking final output deliverables…', 0)
    const submission = await buildSubmissionPackage({
      service,
      pack,
      form,
      metadata,
      provenance,
      signal,
      onProgress: half('preparing'),
    })
    // Now, since the person may go on working during the upload.
    const shipped = await summarizePackFiles(service)
    half('uploading')('Uploading to Vantry…', 0)
    const result = await submitPack(submission, { signal, onProgress: half('uploading') })
    if (!result.success) throw new Error(result.error)
    void loadCatalog({ force: true })
    await recordSubmission(service, metadata, result, shipped)
    return result
  })
}
