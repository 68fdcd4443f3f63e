import { expect, test } from 'vitest'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { ContentsService } from './ContentsService.ts'

const path = 'settings/contents.json'

test('keeps what several add at once, and never replaces a list that it can’t read', async () => {
  const disk = new TroubledBackend()
  const contents = new ContentsService(disk)
  expect(await contents.loadContents()).toEqual([])
  const names = ['a', 'b', 'c']
  const added = await Promise.all(names.map((name) => contents.addContentItems([{ type: 'link', name }])))
  await contents.removeContentItem(added[1]![0]!.id)
  expect((await contents.loadContents()).map(({ name }) => name)).toEqual(['a', 'c'])
  await disk.writeFile(path, new TextEncoder().encode('{"contents": [{"na'))
  await expect(contents.addContentItems([{ type: 'link', name: 'd' }])).rejects.toThrow(path)
  expect(new TextDecoder().decode((await disk.readFile(path))!)).toBe('{"contents": [{"na')
})
