import { encodeFrame } from '../../../bridge/wire.ts'

export type ToSideRoad =
  | { address: string }
  /** Each block that comes through the port is sent under this channel, with these fields. */
  | { blocks: MessagePort; channel: string; fields: object }
  | { picture: Picture; channel: string }
/** The connection broke: the page asks the host for another one. */
export interface FromSideRoad {
  kind: 'lost'
}
interface Picture {
  /** As WebGL reads them: the bottom row first. */
  pixels: ArrayBuffer
  width: number
  height: number
  maxWidth: number
  quality: number
}

/** So much may wait for a busy host; sound that is older is of no use. */
const mostWaitingBytes = 200_000
const reconnectMs = 200
let socket: WebSocket | undefined

function connect(address: string): void {
  socket = new WebSocket(address)
  socket.onclose = () => setTimeout(() => postMessage({ kind: 'lost' } satisfies FromSideRoad), reconnectMs)
}
function send(channel: string, value: object): void {
  if (socket?.readyState === WebSocket.OPEN && socket.bufferedAmount < mostWaitingBytes)
    socket.send(encodeFrame({ kind: 'message', channel, values: [value] }))
}

async function sendPicture({ pixels, width, height, maxWidth, quality }: Picture, channel: string): Promise<void> {
  const whole = new OffscreenCanvas(width, height)
  whole.getContext('2d')!.putImageData(new ImageData(new Uint8ClampedArray(pixels), width, height), 0, 0)
  const scale = Math.min(1, maxWidth / width)
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  const fitted = new OffscreenCanvas(side(width), side(height))
  const pen = fitted.getContext('2d', { alpha: false })!
  pen.setTransform(scale, 0, 0, -scale, 0, fitted.height)
  pen.drawImage(whole, 0, 0)
  const photo = await fitted.convertToBlob({ type: 'image/jpeg', quality })
  const data = new Uint8Array(await photo.arrayBuffer())
  send(channel, { data, width: fitted.width, height: fitted.height })
}

addEventListener('message', ({ data }: MessageEvent<ToSideRoad>) => {
  if ('address' in data) connect(data.address)
  else if ('picture' in data) void sendPicture(data.picture, data.channel)
  else
    data.blocks.onmessage = ({ data: block }: MessageEvent<{ data: ArrayBuffer }>) =>
      send(data.channel, { ...block, ...data.fields, data: new Uint8Array(block.data) })
})
