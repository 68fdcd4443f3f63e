import { ApiError } from '../net/localApi.ts'

const formats = { png: 'png', webp: 'webp', jpeg: 'jpeg', jpg: 'jpeg' } as const
const maxSide = 8192

/** What the render window is asked to draw. */
export interface RenderRequest {
  file: string
  role?: string
  /** The words to fill in, by the name of their field. */
  fields: Record<string, string>
  output: { width: number; height: number; format: 'png' | 'webp' | 'jpeg'; quality: number }
  destination?: unknown
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const refuse = (message: string): never => {
  throw new ApiError(400, message)
}

function readSide(value: unknown, name: string, otherwise: number): number {
  if (value === undefined) return otherwise
  const isFine = Number.isInteger(value) && (value as number) >= 1 && (value as number) <= maxSide
  return isFine ? (value as number) : refuse(`output.${name} must be a whole number from 1 to ${maxSide}.`)
}
function readOutput(value: unknown = {}): RenderRequest['output'] {
  if (!isRecord(value)) return refuse('output must be an object.')
  const { format = 'png', quality = 0.92 } = value
  const known = typeof format === 'string' && Object.hasOwn(formats, format) ? (format as keyof typeof formats) : null
  if (typeof quality !== 'number' || !(quality > 0 && quality <= 1))
    return refuse('output.quality must be above 0 and at most 1.')
  return {
    width: readSide(value['width'], 'width', 1920),
    height: readSide(value['height'], 'height', 1080),
    format: known ? formats[known] : refuse('output.format must be png, webp or jpeg.'),
    quality,
  }
}
function readFields(value: unknown = {}): Record<string, string> {
  if (!isRecord(value)) return refuse('fields must be an object.')
  const isPlain = (one: unknown) => ['string', 'number', 'boolean'].includes(typeof one)
  const odd = Object.keys(value).find((name) => !isPlain(value[name]))
  if (odd !== undefined) return refuse(`The field "${odd}" must be a text.`)
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, String(one)]))
}

export function parseRenderRequest(body: Record<string, unknown>): RenderRequest {
  const { file, role, destination } = body
  if (typeof file !== 'string' || !file.trim()) return refuse('file is required.')
  const wanted = typeof role === 'string' ? role.trim() : ''
  return {
    file,
    ...(wanted && { role: wanted }),
    fields: readFields(body['fields']),
    output: readOutput(body['output']),
    ...(destination !== undefined && { destination }),
  }
}
