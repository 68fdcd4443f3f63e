import { expect, it } from 'vitest'
import { Refusal, startMakerService } from '../../../tests/services/makerService.ts'
import { makerSettings } from '../app/makerServices.ts'
import { disconnectPlatform, postToPlatform } from './shareService.ts'

const post = { image: 'data:image/png;base64,AA', caption: '', channel: 'C1' }

it('posts the stored picture, and takes no refusal for a success', async () => {
  const service = await startMakerService({
    '/api/upload': { url: 'https://pictures.example/1.png' },
    '/api/share/instagram': { postId: 'Ab1' },
    '/api/share/facebook': { success: false, error: 'The page is gone' },
    '/api/share/slack': {},
    '/api/connections/slack': new Refusal(500),
  })
  Object.assign(makerSettings, service.settings)
  expect(await postToPlatform('instagram', { ...post, caption: 'Sunday' })).toBe('https://www.instagram.com/p/Ab1')
  expect(service.calls.at(-1)!.json).toEqual({ imageUrl: 'https://pictures.example/1.png', caption: 'Sunday' })
  await postToPlatform('slack', post)
  expect(service.calls.at(-1)!.json).toEqual({
    imageDataUrl: post.image,
    message: 'Shared from Hesk Editor',
    channel: 'C1',
  })
  await expect(postToPlatform('facebook', post)).rejects.toThrow('The page is gone')
  await expect(postToPlatform('slack', { ...post, channel: '' })).rejects.toThrow('Please select a channel')
  expect(await disconnectPlatform('slack')).toBe(false)
})
