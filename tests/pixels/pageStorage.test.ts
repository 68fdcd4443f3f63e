import { beforeEach, expect, it } from 'vitest'
import {
  buildProxyImage,
  grabVideoThumbnail,
  makeThumbnail,
  measurePicture,
} from '../../src/services/projectFolder/assets/mediaPictures.ts'
import { resizeImageToBlob } from '../../src/services/projectFolder/assets/resizeImage.ts'
import { createWebProject } from '../../src/services/projectFolder/project/webProjects.ts'
import { FilesystemBackend } from '../../src/services/projectFolder/storage/filesystemBackend.ts'
import { OPFSStorageBackend } from '../../src/services/projectFolder/storage/opfsStorageBackend.ts'
import { syncProjectToDirectory } from '../../src/services/projectFolder/storage/privateStorage.ts'
import {
  getStoredDirectoryHandle,
  storeDirectoryHandle,
} from '../../src/services/projectFolder/storage/directoryHandleStore.ts'

const storage = new OPFSStorageBackend()
const text = (value: string) => new TextEncoder().encode(value)
beforeEach(async () => {
  for (const { name } of await storage.listDirectory('')) await storage.deleteDirectory(name)
})

it('keeps files in the browser and moves folders only to free places', async () => {
  await storage.writeFile('a/b/c.json', text('{"x":1}'))
  expect(await storage.readJSON('a/b/c.json')).toEqual({ x: 1 })
  expect([await storage.fileExists('a/b'), await storage.readFile('a/none')]).toEqual([false, null])
  expect(await storage.listDirectory('none')).toEqual([])
  await storage.createDirectory('taken')
  await expect(storage.renameDirectory('a', 'taken')).rejects.toThrow('Cannot rename: "taken" already exists')
  await storage.renameDirectory('a', 'd')
  expect([await storage.directoryExists('a'), await storage.fileExists('d/b/c.json')]).toEqual([false, true])
})

it('copies a project to a folder that the user picked, and finds that folder again', async () => {
  const path = await createWebProject('Easter')
  await storage.writeFile(`${path}/files/deep/a.hesk`, text('{}'))
  const root = await navigator.storage.getDirectory()
  const target = await root.getDirectoryHandle('picked', { create: true })
  const seen: string[] = []
  const result = await syncProjectToDirectory('easter', target, (message) => seen.push(message))
  expect(result).toMatchObject({ success: true, errors: [], filesCopied: 6 })
  expect([seen[0], seen.at(-2), seen.at(-1)]).toEqual(['Starting sync...', 'Copying files (6/6)...', 'Sync complete!'])
  expect(await new FilesystemBackend(target, 'files').fileExists('/deep//a.hesk')).toBe(true)
  expect(await syncProjectToDirectory('none', target)).toMatchObject({
    success: false,
    errors: ['Project not found: none'],
  })
  await createWebProject('Christmas')
  expect(await syncProjectToDirectory('christmas', target)).toMatchObject({
    success: false,
    errors: ['"picked" holds another project. Choose an empty folder.'],
  })
  expect(await new FilesystemBackend(target).readJSON('project.hesk')).toMatchObject({ name: 'Easter' })
  await storeDirectoryHandle('p', target)
  expect((await getStoredDirectoryHandle('p'))?.name).toBe('picked')
})

function paint(width: number, height: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#ff0000'
  context.fillRect(0, 0, width / 2, height)
  context.fillStyle = '#0000ff'
  context.fillRect(width / 2, 0, width / 2, height)
  return canvas
}

it('makes small pictures of large ones', async () => {
  const large = await paint(3000, 1500).convertToBlob()
  const [thumbnail, proxy] = [await makeThumbnail(large, 256), await buildProxyImage(large, 2048)]
  expect(await measurePicture(thumbnail!)).toEqual({ width: 256, height: 128 })
  expect(await measurePicture(proxy!)).toEqual({ width: 2048, height: 1024 })
  expect(await buildProxyImage(await paint(1000, 800).convertToBlob(), 2048)).toBeNull()
  expect(await makeThumbnail(new Blob(['no picture']), 256)).toBeNull()

  const covered = await createImageBitmap(
    await resizeImageToBlob(large, { width: 100, height: 100, fit: 'cover', format: 'png' }),
  )
  const context = new OffscreenCanvas(200, 100).getContext('2d')!
  context.drawImage(covered, 0, 0)
  const at = (x: number) => [...context.getImageData(x, 50, 1, 1).data]
  expect([covered.width, covered.height, at(10), at(190)]).toEqual([200, 100, [255, 0, 0, 255], [0, 0, 255, 255]])
})

it('takes a frame from a clip, and nothing from a broken one', async () => {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: 320, height: 180 })
  const context = canvas.getContext('2d')!
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: 'video/webm;codecs=vp8' })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const stopped = new Promise((resolve) => (recorder.onstop = resolve))
  recorder.start()
  for (let frame = 0; frame < 10; frame++) {
    context.fillStyle = `rgb(0, ${200 + frame}, 0)`
    context.fillRect(0, 0, 320, 180)
    await new Promise((resolve) => setTimeout(resolve, 40))
  }
  recorder.stop()
  await stopped
  const url = URL.createObjectURL(new Blob(parts, { type: 'video/webm' }))
  expect(await measurePicture((await grabVideoThumbnail(url, 160))!)).toEqual({ width: 160, height: 90 })
  URL.revokeObjectURL(url)
  expect(await grabVideoThumbnail('data:video/webm;base64,AAAA', 160)).toBeNull()
})
