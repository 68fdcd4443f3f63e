import { createFill } from '../../../fills/createFill.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import type { Size } from '../../../layers/mask.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../../layers/renderState.ts'
import type { ResolvedTransition } from '../../../motion/resolved.ts'

export interface JoinCode {
  dataUrl: string
  shortCode: string
  caption?: string
}
const joinAddress = (import.meta.env?.VITE_AUDIENCE_JOIN_ADDRESS as string | undefined) ?? 'orvane.example/join'
export const captionOf = ({ caption }: JoinCode): string => caption || `Join at ${joinAddress}`

const cut: ResolvedTransition = { preset: 'cut', durationMs: 0 }

async function drawJoinCard(code: JoinCode, { width, height }: Size): Promise<string> {
  const picture = Object.assign(new Image(), { src: code.dataUrl })
  await picture.decode()
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')!
  const unit = Math.min(width, height) / 100
  pen.fillRect(0, 0, width, height)
  pen.translate(width / 2, height / 2)
  Object.assign(pen, { fillStyle: '#ffffff', textAlign: 'center', imageSmoothingEnabled: false })
  const square = [-35 * unit, -43 * unit, 70 * unit, 70 * unit] as const
  pen.fillRect(...square)
  pen.drawImage(picture, ...square)
  Object.assign(pen, { font: `700 ${9 * unit}px monospace`, letterSpacing: '0.2em' }).fillText(
    code.shortCode,
    0,
    37 * unit,
  )
  Object.assign(pen, { font: `${3 * unit}px system-ui, sans-serif`, letterSpacing: '0em' }).fillText(
    captionOf(code),
    0,
    43 * unit,
  )
  return canvas.toDataURL()
}

/** Of a captured window only the canvas is read: a still or a join code must be a slide too. Null for neither; fails for one that can't be read. */
export async function coverState(
  { qrFullscreen, thumbnailUrl }: OutputSlidePayload,
  size: Size,
): Promise<SlideRenderState | null> {
  const src = qrFullscreen ? await drawJoinCard(qrFullscreen as JoinCode, size) : thumbnailUrl
  if (!src) return null
  await Object.assign(new Image(), { src }).decode()
  const { width, height } = size
  const box = createShapeLayer(0, 0, 'rect')
  const fills = [createFill('image', { image: { src, fit: 'contain' } })]
  const layers = [{ ...box, width, height, shape: { ...box.shape!, fills } }]
  const ground = { backgroundColor: null, backgroundEnabled: false, backgroundUrl: null }
  return { layers, width, height, ...ground, slideKey: box.id, motion: cut, backgroundMotion: cut }
}
