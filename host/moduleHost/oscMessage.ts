import { createSocket } from 'node:dgram'
import type { SendOscMessage } from '@companion-module/base/dist/host-api/api.js'

const padded = (bytes: Uint8Array, least = 0) => Buffer.concat([bytes], Math.ceil((bytes.length + least) / 4) * 4)
const text = (words: string) => padded(Buffer.from(words), 1)
function number(type: 'i' | 'f', value: number): Buffer {
  const bytes = Buffer.alloc(4)
  if (type === 'i') bytes.writeInt32BE(value)
  else bytes.writeFloatBE(value)
  return bytes
}

function encodeArgument(given: unknown): [tag: string, bytes: Uint8Array] {
  const isPlain = typeof given !== 'object' || given instanceof Uint8Array
  const { type, value } = (isPlain ? { value: given } : given) as { type?: string; value: unknown }
  if (value instanceof Uint8Array) return ['b', Buffer.concat([number('i', value.length), padded(value)])]
  if (type === 'i') return ['i', number('i', Number(value))]
  if (type === 'f' || (!type && typeof value === 'number')) return ['f', number('f', Number(value))]
  return type && 'TFNI'.includes(type) ? [type, Buffer.alloc(0)] : ['s', text(String(value))]
}

export function encodeOscMessage(path: string, args: unknown): Buffer {
  const encoded = [args ?? []].flat().map(encodeArgument)
  return Buffer.concat([
    text(path),
    text(`,${encoded.map(([tag]) => tag).join('')}`),
    ...encoded.map(([, bytes]) => bytes),
  ])
}

/** Modules for sound and light desks leave the sending of their messages to the host. */
export async function sendOscMessage({ host, port, path, args }: SendOscMessage): Promise<void> {
  const socket = createSocket('udp4')
  try {
    await new Promise((resolve, reject) => {
      socket
        .on('error', reject)
        .send(encodeOscMessage(path, args), port, host, (error) => (error ? reject(error) : resolve(null)))
    })
  } catch (error) {
    console.warn(`[ModuleHost] A message to ${host}:${port} was not sent:`, error)
  }
  socket.close()
}
