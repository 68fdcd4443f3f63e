import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { unzipSync, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { ContentDownloadProgress } from '../../bridge/areas/files.ts'
import { saveArchive } from '../../src/exports/exportArchive.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { startTestService } from '../net/testService.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import { registerArchiveHandlers } from './archiveHandlers.ts'
import { registerDownloadHandlers } from './downloadHandlers.ts'
import { registerFsHandlers } from './fsHandlers.ts'

let folders: ReturnType<typeof startInTestFolder>
beforeEach(() => void (folders = startInTestFolder()))
afterEach(() => folders.end())

const put = (content: string | Uint8Array, ...names: string[]) => {
  const path = folders.at(...names)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}
const bytes = (text: string) => new TextEncoder().encode(text)

it('downloads and unpacks packs, and tells how far it is', async () => {
  const pack = zipSync({ 'clips/a.txt': bytes('a'), '../evil.txt': bytes('x'), '/abs/b.txt': bytes('b') })
  const { fetch } = await startTestService((request, response) => {
    if (request.url === '/gone?signature=1') return response.writeHead(404).end()
    if (request.url === '/torn') return response.writeHead(200).end(pack.subarray(0, 50))
    if (request.url === '/slow') return void response.writeHead(200).write(pack)
    // The second file comes without its length.
    response.writeHead(200, request.url === '/pack' ? { 'content-length': pack.length } : {}).end(pack)
  })
  registerDownloadHandlers(folders, { fetchAddress: fetch, prefixes: ['https://content.example/'] })
  const { download } = folders.page
  const progress: ContentDownloadProgress[] = []
  download.onProgress((step) => progress.push(step))
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const start = (...files: [url: string, destPath: string][]) =>
    download.start({ taskId: 't', files: files.map(([url, destPath]) => ({ url, destPath })) })

  const at = (name: string) => folders.at('home/Documents/packs', name)
  const good = 'https://content.example/pack'
  const refused = start([good, at('a.zip')], ['https://content.example.evil/pack', at('b.zip')])
  await expect(refused).rejects.toThrow('Download URL not allowed: https://content.example.evil/pack')
  await expect(start([good, folders.at('home/a')])).rejects.toThrow('Download destination not allowed: ')
  expect(existsSync(at(''))).toBe(false)

  const done = await start([good, at('a.zip')], ['https://content.example/other', at('B.ZIP')])
  expect(done).toEqual({ success: true, fileCount: 2 })
  expect([readFileSync(at('clips/a.txt'), 'utf8'), readFileSync(at('abs/b.txt'), 'utf8')]).toEqual(['a', 'b'])
  expect([existsSync(at('a.zip')), existsSync(at('../evil.txt')), statSync(at('B.ZIP')).size]).toEqual([
    false,
    false,
    pack.length,
  ])
  expect(warn).toHaveBeenCalledWith('[download:start] skipped zip entry escaping the extract dir:', '../evil.txt')
  const ends = progress.filter((step, index) => progress[index + 1]?.fileIndex !== step.fileIndex)
  expect(ends).toMatchObject([
    { taskId: 't', fileName: 'a.zip', fileBytes: pack.length, overallProgress: 0.5 },
    { fileName: 'B.ZIP', overallProgress: 1 },
  ])
  expect(progress.every(({ overallProgress }) => overallProgress <= 1)).toBe(true)

  const slow = start(['https://content.example/slow', at('slow.zip')])
  await vi.waitFor(() => expect(progress.at(-1)!.fileName).toBe('slow.zip'))
  await Promise.all([download.cancel('t'), expect(slow).rejects.toThrow(/abort/)])
  expect(existsSync(at('slow.zip'))).toBe(false)
  await expect(start(['https://content.example/torn', at('torn.zip')])).rejects.toThrow()
  expect(existsSync(at('torn.zip'))).toBe(false)
  await expect(start(['https://content.example/gone?signature=1', at('c')])).rejects.toThrow(
    /^Download failed: 404 Not Found for \S+\/gone$/,
  )
})

it('packs a folder without its versions, links and the archive itself', async () => {
  registerArchiveHandlers({ ...folders, shell: new MemoryShell() })
  const { zip } = folders.page
  put('slides', 'home/show/a.hesk')
  put('old', 'home/show/files/.hesk-versions/a.hesk')
  put('clip'.repeat(100_000), 'home/show/files/ü/clip.mp4')
  mkdirSync(folders.at('home/show/empty'))
  symlinkSync(folders.at('home/show/a.hesk'), folders.at('home/show/link.hesk'))
  const [sourceDir, outputPath] = [folders.at('home/show'), folders.at('home/show/out/all.zip')]

  const answer = await zip.createFromDir({ sourceDir, outputPath })
  expect(answer).toEqual({ entries: 2, bytes: statSync(outputPath).size })
  const unpacked = unzipSync(readFileSync(outputPath))
  expect(Object.entries(unpacked).map(([name, data]) => [name, data.length])).toEqual(
    expect.arrayContaining([
      ['a.hesk', 6],
      ['files/ü/clip.mp4', 400_000],
    ]),
  )
  const some = { sourceDir, outputPath: folders.at('home/some.zip'), include: ['clip.mp4'] }
  expect(await zip.createFromDir(some)).toMatchObject({ entries: 1 })
  await expect(zip.createFromDir({ sourceDir: '/etc', outputPath })).rejects.toThrow('Access denied')
  await expect(zip.createFromDir({ sourceDir: folders.at('home/none'), outputPath })).rejects.toThrow('ENOENT')
})

it('saves two archives of one name beside each other, also when they are packed at once', async () => {
  registerFsHandlers(folders)
  registerArchiveHandlers({ ...folders, shell: new MemoryShell() })
  vi.stubGlobal('desktopAPI', { ...folders.page, getUserDataPath: async () => folders.at('home/data') })
  onTestFinished(() => void vi.unstubAllGlobals())
  put('mine', 'home/out/Easter.zip')
  const target = { directory: folders.at('home/out'), filename: 'Easter.zip', displayPath: '' }
  const save = (text: string) =>
    saveArchive(target, async (archive) => {
      await archive.add(text, new Blob([text]))
    })
  await Promise.all([save('a'), save('b')])
  expect(readdirSync(target.directory).toSorted()).toEqual(['Easter-1.zip', 'Easter-2.zip', 'Easter.zip'])
  const packed = ['Easter-1.zip', 'Easter-2.zip'].map((name) => unzipSync(readFileSync(folders.at('home/out', name))))
  expect(packed.flatMap((one) => Object.keys(one)).toSorted()).toEqual(['a', 'b'])

  // "Cancel" while the last of it is being packed.
  const cancelling = new AbortController()
  const fill = async () => cancelling.abort()
  await expect(saveArchive({ ...target, signal: cancelling.signal }, fill)).rejects.toThrow('aborted')
  expect(readdirSync(target.directory)).toHaveLength(3)
})

it('saves documents beside what is there, where the person said', async () => {
  const shell = new MemoryShell()
  registerArchiveHandlers({ ...folders, shell })
  const { page } = folders
  const directory = await page.resolveProjectExportsPdfDir(folders.at('home/show'))
  const save = (filename: string, into = directory) =>
    page.writeFileToDir({ directory: into, filename, bytes: bytes(filename) })
  const names = await Promise.all(
    ['slides.pdf', 'slides.pdf', 'slides.pdf', '.notes', '.notes', 'plain'].map((n) => save(n)),
  )
  expect(names.map(({ finalFilename }) => finalFilename).toSorted()).toEqual(
    ['slides.pdf', 'slides-1.pdf', 'slides-2.pdf', '.notes', '.notes-1', 'plain'].toSorted(),
  )
  const stick = folders.at('stick')
  await expect(save('a.pdf', stick)).rejects.toThrow('Access denied: path is outside allowed directories')
  expect(await page.pickSaveLocation({ defaultDirectory: directory, defaultFilename: 'a.pdf' })).toBeNull()
  shell.answers.save.push(folders.at('stick/b.pdf'))
  expect(await page.pickSaveLocation({})).toEqual({ directory: stick, filename: 'b.pdf' })
  expect((await save('a.pdf', stick)).finalPath).toBe(folders.at('stick/a.pdf'))
  expect(shell.asked[0]).toMatchObject({ defaultPath: folders.at('home/show/exports/pdf/a.pdf') })
})

it('sends a file to a storage service, and says why one was refused', async () => {
  const received: object[] = []
  const { send } = await startTestService((request, response) => {
    let length = 0
    request.on('data', (piece: Buffer) => void (length += piece.length))
    request.on('end', () => {
      const { method, url, headers } = request
      received.push({ method, url, length, asked: headers['x-asked'], type: headers['content-type'] })
      response.writeHead(url?.startsWith('/full') ? 403 : 200).end('No room. '.repeat(100))
    })
  })
  registerArchiveHandlers({ ...folders, shell: new MemoryShell() }, { send })
  const filePath = put('x'.repeat(300_000), 'home/pack.zip')
  const upload = (presignedUrl: string, path = filePath) =>
    folders.page.submission.uploadFileToS3({ filePath: path, presignedUrl, contentType: '' })

  expect(await upload('https://store.example/a%20b?sign=1')).toEqual({ ok: true, status: 200, bytes: 300_000 })
  const type = 'application/octet-stream'
  expect(received).toEqual([
    { method: 'PUT', url: '/a%20b?sign=1', length: 300_000, asked: 'https://store.example', type },
  ])
  const full = await upload('https://store.example/full').catch((error: Error) => error.message)
  expect(full).toMatch(/^S3 PUT failed \(403\) for pack\.zip: No room\. /)
  expect(full).toHaveLength('S3 PUT failed (403) for pack.zip: '.length + 500)
  await expect(upload('http://store.example/a')).rejects.toThrow('Refusing to upload over non-https URL (http:)')
  await expect(upload('store')).rejects.toThrow('Invalid presigned URL')
  await expect(upload('https://store.example/a', '/etc/hostname')).rejects.toThrow('Access denied')
  expect(received).toHaveLength(2)
})
