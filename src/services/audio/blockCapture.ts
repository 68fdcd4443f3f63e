import moduleAddress from './blockCapture.worklet.ts?worker&url'

/** How sound travels between windows: 10 ms at a time, left samples first, then the right ones. */
export const wireAudio = { sampleRate: 48_000, channels: 2, blockMs: 10 }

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

/** Sends on what a node plays, unheard here. The context's module must have been loaded. */
export function captureBlocks(source: AudioNode, onBlock: (block: AudioBlock) => void): () => void {
  const { context } = source
  const { sampleRate } = context
  const { channels } = wireAudio
  const noSamples = Math.round((sampleRate * wireAudio.blockMs) / 1000)
  const node = new AudioWorkletNode(context, 'hesk-block-capture', {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [channels],
    channelCount: channels,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
    processorOptions: { blockSamples: noSamples, channels },
  })
  node.port.onmessage = ({ data }: MessageEvent<{ block?: ArrayBuffer; seq?: number }>) => {
    if (!data.block) return
    onBlock({ sampleRate, noChannels: channels, noSamples, seq: data.seq ?? 0, data: new Uint8Array(data.block) })
  }
  // A node that leads nowhere is not asked for sound.
  const silence = new GainNode(context, { gain: 0 })
  source.connect(node).connect(silence).connect(context.destination)
  node.port.postMessage({ active: true })
  return () => {
    node.port.postMessage({ active: false })
    node.port.onmessage = null
    source.disconnect(node)
    node.disconnect()
    silence.disconnect()
  }
}
