import { backendBase, getValidBearerToken } from '../../account/index.ts'
import { firstText, postJson, readRecord } from '../../account/jsonAnswers.ts'
import { errorText } from '../../app/errorText.ts'
import { putWithProgress } from '../../app/putWithProgress.ts'
import { inParallel } from '../../app/inParallel.ts'
import { isRecord } from '../../../model/equality.ts'
import { toDataUrl } from '../../projectFolder/storage/dataUrl.ts'
import { toBytes } from '../../projectFolder/storage/storageBackend.ts'
import { requestUploadAddresses } from './presign.ts'
import { buildSubmissionRecord, type ProjectFolderFile, type SubmissionPackage } from './submissionRecords.ts'

export interface Submitted {
  success: true
  submissionId: unknown
  message: string | undefined
  /** None, or "publish": it is live at once. */
  status: string | undefined
  notified: unknown
}
export type SubmissionResult = Submitted | { success: false; error: string }
export interface SubmissionWork {
  /** With percent. */
  onProgress: (text: string, percent: number) => void
  signal?: AbortSignal
}

export const signInToSubmitText = 'You must be logged in to submit designs'
const transfersAtOnce = 4

/** The token is asked for each time: an upload can last longer than one does. */
async function freshToken(): Promise<string> {
  const token = await getValidBearerToken()
  if (!token) throw new Error(signInToSubmitText)
  return token
}

function readPresignAnswer({ ok, status }: Response, text: string): Record<string, unknown> {
  let body: unknown
  try {
    body = JSON.parse(text)
  } catch (error) {
    if (ok) throw new Error(`Presign response was not JSON: ${String(error)}`, { cause: error })
  }
  const answer = isRecord(body) ? body : {}
  if (!ok) throw new Error(`Failed to get upload URLs (${status}): ${firstText(answer['error'], text) ?? 'no body'}`)
  if (isRecord(answer['presignedUrls'])) return answer['presignedUrls']
  throw new Error(`Presign response missing presignedUrls. Got keys: ${Object.keys(answer).join(', ') || '(empty)'}`)
}

/** An address for each file, by its path. */
async function presign(packName: string, files: readonly ProjectFolderFile[], signal: AbortSignal | null) {
  const listed = files.map(({ path, mimeType }) => ({ path, contentType: mimeType }))
  const response = await requestUploadAddresses({ packName, files: listed }, { token: await freshToken(), signal })
  const addresses = readPresignAnswer(response, await response.text())
  const missing = files.map(({ path }) => path).filter((path) => !firstText(addresses[path]))
  if (!missing.length) return addresses as Record<string, string>
  const first = `${missing.slice(0, 3).join(', ')}${missing.length > 3 ? '…' : ''}`
  throw new Error(`Presign response is missing URLs for ${missing.length} file(s). First missing: ${first}`)
}

async function streamFileToPresignedUrl(filePath: string, presignedUrl: string, contentType: string): Promise<void> {
  await globalThis.desktopAPI!.submission.uploadFileToS3({ filePath, presignedUrl, contentType })
}

async function uploadBlobToPresignedUrl(
  presignedUrl: string,
  data: Blob,
  contentType: string,
  { signal, onProgress }: { signal: AbortSignal | null; onProgress: (sent: number) => void },
): Promise<void> {
  const status = await putWithProgress(presignedUrl, data, {
    headers: { 'Content-Type': contentType },
    onProgress,
    signal,
  })
  if (!status) throw new Error('Network error during S3 upload')
  if (status >= 300) throw new Error(`S3 upload failed with status ${status}`)
}

async function upload(
  file: ProjectFolderFile,
  presignedUrl: string,
  signal: AbortSignal | null,
  onProgress: (sent: number) => void,
): Promise<void> {
  signal?.throwIfAborted()
  if ('absolutePath' in file) return streamFileToPresignedUrl(file.absolutePath, presignedUrl, file.mimeType)
  return uploadBlobToPresignedUrl(presignedUrl, file.data, file.mimeType, { signal, onProgress })
}

async function uploadAll(
  { files, metadata }: SubmissionPackage,
  { onProgress, signal }: SubmissionWork,
): Promise<void> {
  onProgress('Getting upload URLs...', 5)
  const addresses = await presign(metadata.packName, files, signal ?? null)
  const total = files.reduce((sum, { size }) => sum + size, 0)
  const megabytes = (bytes: number) => (bytes / 2 ** 20).toFixed(1)
  let sent = 0
  const count = (bytes: number) => {
    sent += bytes
    onProgress(`Uploading ${megabytes(sent)}/${megabytes(total)}MB...`, 5 + (sent / (total || 1)) * 85)
  }
  count(0)
  await inParallel(files, transfersAtOnce, async (file) => {
    let counted = 0
    const countUpTo = (bytes: number) => {
      count(bytes - counted)
      counted = bytes
    }
    await upload(file, addresses[file.path]!, signal ?? null, countUpTo)
    countUpTo(file.size)
  })
}

/** Uploads every file straight to storage, then has the record made that staff review. It never throws. */
export async function submitPack(submission: SubmissionPackage, work: SubmissionWork): Promise<SubmissionResult> {
  const { onProgress, signal } = work
  try {
    onProgress('Preparing submission...', 0)
    if (!submission.files.length)
      throw new Error('V2 project folder is required for submission. Please ensure exports are generated.')
    await uploadAll(submission, work)
    onProgress('Creating submission record...', 92)
    const source = toDataUrl(await toBytes(submission.sourceBlob), 'application/zip')
    signal?.throwIfAborted()
    // Not to be ended from here on: the record may be made whether or not its answer is awaited.
    const record = postJson(buildSubmissionRecord(submission, source), await freshToken())
    const response = await fetch(`${backendBase()}/api/submissions/finalize`, record)
    onProgress('Processing response...', 98)
    const { submissionId, message, status, notified = null, error } = await readRecord(response)
    if (!response.ok) throw new Error(firstText(error) ?? 'Failed to create submission record')
    onProgress('Submission complete!', 100)
    const told = firstText(message) ?? 'Your design has been submitted for review!'
    return { success: true, submissionId, message: told, status: firstText(status), notified }
  } catch (error) {
    if (!signal?.aborted) console.error('Submission error:', error)
    return { success: false, error: errorText(error, 'Submission failed') }
  }
}
