import type { MessageMember } from '../../../bridge/members.ts'
import { openSideRoad } from '../app/sideRoad.ts'
import moduleAddress from './blockCapture.worklet.ts?worker&url'

/** How sound travels between windows: 10 ms at a time, left samples first, then the right ones. */
export const wireAudio = { sampleRate: 48_000, channels: 2 }
const WIRE_BLOCK_MS = 10

export interface AudioBlock {
  sampleRate: number
  noChannels: number
  noSamples: number
  seq: number
  data: Uint8Array
}

const loaded = new WeakMap<BaseAudioContext, Promise<void>>()
/** Once for each context. */
export function ensureAudioWorkletModule(context: BaseAudioContext): Promise<void> {
  const known = loaded.get(context)
  if (known) return known
  // oxlint-disable-next-line typescript/no-unnecessary-condition -- missing where a page is not a secure one
  if (!context.audioWorklet) return Promise.reject(new Error('this runtime has no AudioWorklet'))
  const loading = context.audioWorklet.addModule(moduleAddress)
  loaded.set(context, loading)
  loading.catch(() => loaded.delete(context))
  return loading
}

/** Takes the blocks to the host. */
export interface BlockRoad {
  member: MessageMember
  /** What the host is told with each block. */
  fields?: object
  /** Where the page has no host. */
  onBlock?: (block: AudioBlock) => void
  /** Once a second: how many have gone since the start. */
  onCount?: (blocks: number) => void
}

/** Sends on what a node plays, unheard here. The context's module must have been loaded. */
export function captureBlocks(source: AudioNode, { member, fields = {}, onBlock, onCount }: BlockRoad): () => void {
  const { context } = source
  const { sampleRate } = context
  const { channels } = wireAudio
  const wireBlockSamples = Math.round((sampleRate * WIRE_BLOCK_MS) / 1000)
  const wireNode = new AudioWorkletNode(context, 'hesk-block-capture', {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [channels],
    channelCount: channels,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
    processorOptions: { blockSamples: wireBlockSamples, channels },
  })
  const { port1: out, port2: blocks } = new MessageChannel()
  const road = openSideRoad()
  if (road) road.send({ blocks, channel: member.channel, fields }, [blocks])
  else
    blocks.onmessage = ({ data: block }: MessageEvent<AudioBlock & { data: ArrayBuffer }>) =>
      onBlock?.({ ...block, data: new Uint8Array(block.data) })
  // A node that leads nowhere is not asked for sound.
  const wireKeepAlive = new GainNode(context, { gain: 0 })
  source.connect(wireNode).connect(wireKeepAlive).connect(context.destination)
  wireNode.port.postMessage({ active: true, out }, [out])
  if (onCount) wireNode.port.onmessage = ({ data }: MessageEvent<number>) => onCount(data)
  return () => {
    wireNode.port.postMessage({ active: false })
    source.disconnect(wireNode)
    wireNode.disconnect()
    wireKeepAlive.disconnect()
  }
}
