import { backendBase, getValidBearerToken } from '../account/index.ts'
import { bearerHeader, firstText, readRecord } from '../account/jsonAnswers.ts'
import { readLocal, writeLocal } from '../app/localValues.ts'
import { isRecord } from '../../model/equality.ts'

export type Platform = 'instagram' | 'facebook' | 'slack'
export interface Connection {
  connected?: boolean
  /** Of the account, page or workspace. */
  name?: string
  channels?: { id: string; name: string }[]
}
export type Connections = Partial<Record<Platform, Connection>>

export const connectionsKey = 'platform_connections'
const timeLimitMs = 60_000

/** In a browser the service knows the person by its cookie; the host passes none on, so there the token says who it is. */
async function askService(method: string, path: string, body?: object): Promise<Response> {
  const headers = { ...bearerHeader(await getValidBearerToken()), ...(body && { 'Content-Type': 'application/json' }) }
  const content = body && { body: JSON.stringify(body) }
  const signal = AbortSignal.timeout(timeLimitMs)
  return fetch(`${backendBase()}/api/${path}`, { method, credentials: 'include', headers, signal, ...content })
}

export function cachedConnections(): Connections {
  const cached = readLocal(connectionsKey)
  return isRecord(cached) ? cached : {}
}
/** The last answer when none comes. With `state` the service learns whose attempt to connect that is. */
export async function fetchConnections(state?: string): Promise<Connections> {
  try {
    const response = await askService('GET', state ? `connections?${new URLSearchParams({ state })}` : 'connections')
    if (!response.ok) return cachedConnections()
    const connections = await readRecord(response)
    writeLocal(connectionsKey, connections)
    return connections
  } catch (error) {
    console.warn('Failed to fetch connection status:', error)
    return cachedConnections()
  }
}

/** False when the service may still post for the person. */
export async function disconnectPlatform(platform: Platform): Promise<boolean> {
  writeLocal(connectionsKey, { ...cachedConnections(), [platform]: undefined })
  try {
    return (await askService('DELETE', `connections/${platform}`)).ok
  } catch (error) {
    console.warn('Failed to disconnect platform:', error)
    return false
  }
}

async function post(path: string, body: object, failure: string): Promise<Record<string, unknown>> {
  const response = await askService('POST', path, body)
  const answer = await readRecord(response)
  if (!response.ok || answer['success'] === false) throw new Error(firstText(answer['error']) ?? failure)
  return answer
}

async function uploadShareImage(image: string): Promise<string> {
  const url = firstText((await post('upload', { image }, 'Failed to upload'))['url'])
  if (!url) throw new Error('Failed to upload image')
  return url
}

export interface Post {
  /** A PNG as a data URL. */
  image: string
  caption: string
  channel: string
}
const postAddresses = { instagram: 'https://www.instagram.com/p/', facebook: 'https://www.facebook.com/' }

/** The service posts for the person: no platform's token ever comes here. Answers the post's address, where it has one. */
export async function postToPlatform(
  platform: Platform,
  { image, caption, channel }: Post,
): Promise<string | undefined> {
  if (platform === 'slack') {
    if (!channel) throw new Error('Please select a channel')
    await post(
      'share/slack',
      { imageDataUrl: image, message: caption || 'Shared from Hesk Editor', channel },
      'Failed to post',
    )
    return undefined
  }
  const words = platform === 'instagram' ? { caption } : { message: caption }
  const answer = await post(
    `share/${platform}`,
    { imageUrl: await uploadShareImage(image), ...words },
    'Failed to post',
  )
  const postId = firstText(answer['postId'])
  return postId && postAddresses[platform] + encodeURIComponent(postId)
}
