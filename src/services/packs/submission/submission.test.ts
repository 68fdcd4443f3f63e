import { afterEach, expect, it, vi } from 'vitest'
import { Refusal, startMakerService, type Call } from '../../../../tests/services/makerService.ts'
import { UploadRequest } from '../../../../tests/services/uploadRequest.ts'
import { signInToContentSite, signOutContentSite } from '../../account/contentSiteAccount.ts'
import { makerSettings } from '../../app/makerServices.ts'
import { openArchive } from '../../projectFolder/packages/archive.ts'
import { buildProjectManifest } from '../../projectFolder/project/projectLayout.ts'
import { MemoryStorageBackend } from '../../projectFolder/storage/memoryStorageBackend.ts'
import { toBytes } from '../../projectFolder/storage/storageBackend.ts'
import { packSourceArchive, readProjectFolderFiles } from './projectContents.ts'
import { jsonFile, type SubmissionMetadata } from './submissionRecords.ts'
import { submitPack } from './submitPack.ts'

const [presign, finalize] = ['/api/submissions/presign', '/api/submissions/finalize']
async function signedInBackend() {
  const service = await startMakerService({
    '/wp-json/vty/v1/token': { token: 't' },
    '/up/*': {},
    [finalize]: { submissionId: 7 },
  })
  service.answers[presign] = ({ json }: Call) => ({
    presignedUrls: Object.fromEntries(
      (json['files'] as { path: string }[]).map(({ path }) => [path, `${service.address}/up/${path}`]),
    ),
  })
  Object.assign(makerSettings, service.settings)
  vi.stubGlobal('XMLHttpRequest', UploadRequest)
  await signInToContentSite('a@b', 'p')
  return service
}
function submit(more: Partial<SubmissionMetadata> = {}) {
  const files = ['a', 'b', 'c', 'd', 'previews/1_notext_preview.webp', 'previews/1_preview.webp'].map((path) =>
    jsonFile(path, path),
  )
  const metadata = { title: 'Easter', description: '', categoryIds: [2], tags: [], packName: 'easter', ...more }
  return submitPack(
    { files, metadata, sourceBlob: new Blob(['zip']), fonts: [], contentHints: [] },
    { onProgress: () => {} },
  )
}
afterEach(signOutContentSite)

it('uploads every file before the record is made, which leaves the published words alone in a blind update', async () => {
  const { calls } = await signedInBackend()
  expect(await submit()).toMatchObject({ success: true, submissionId: 7 })
  expect(calls.filter(({ method }) => method === 'PUT')).toHaveLength(6)
  expect(calls.at(-1)!.json).toMatchObject({
    title: 'Easter',
    thumbnailPath: 'previews/1_preview.webp',
    license: 'all-rights-reserved',
    mode: 'create',
  })
  await submit({ mode: 'update' })
  expect(Object.keys(calls.at(-1)!.json)).not.toContain('title')
})

it.each([
  [presign, new Refusal(403, { error: 'Not yours' }), 'Failed to get upload URLs (403): Not yours'],
  [presign, { other: 1 }, 'Presign response missing presignedUrls. Got keys: other'],
  [presign, { presignedUrls: { a: 'x' } }, 'Presign response is missing URLs for 5 file(s). First missing: b, c, d…'],
  ['/up/c', new Refusal(500), 'S3 upload failed with status 500'],
])('makes no record when %s answers %j', async (path, answer, error) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const service = await signedInBackend()
  service.answers[path] = answer
  expect([await submit(), service.callsTo(finalize)]).toEqual([{ success: false, error }, []])
})

it("shares neither the person's own files nor their script, in the folder or in its archive", async () => {
  const project = new MemoryStorageBackend()
  const files = [
    { filename: 'Pack.hesk', type: 'design' as const, order: 0 },
    { filename: 'Mine.hesk', type: 'clip' as const, order: 1, origin: 'user' as const },
  ]
  const manifest = { ...buildProjectManifest('Easter', { files }), submission: { postId: 1 } }
  for (const path of ['project.hesk', 'files/Mine.hesk', 'files/Pack.hesk', 'previews/_live/a.json', 'exports/a.jpg'])
    await project.writeJSON(path, { slides: [], script: 'my sermon' })
  const read = await readProjectFolderFiles(project, '', { manifest, provenance: {}, onProgress: () => {} })
  expect(read.map(({ path }) => path).sort()).toEqual(['exports/a.jpg', 'files/Pack.hesk', 'project.hesk'])

  const archive = await openArchive(await toBytes(await packSourceArchive(project, read)))
  const contents = await Promise.all(
    ['project.hesk', 'files/Pack.hesk'].map(
      async (name) => JSON.parse(new TextDecoder().decode((await archive.read(name))!)) as object,
    ),
  )
  expect(archive.names).toHaveLength(2)
  expect(contents[0]).toMatchObject({ role: 'download', files: [files[0]], contentHints: ['graphics', 'designs'] })
  expect([Object.hasOwn(contents[0]!, 'submission'), contents[1]]).toEqual([false, { slides: [] }])
})
