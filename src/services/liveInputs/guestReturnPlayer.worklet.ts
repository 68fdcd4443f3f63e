import { ReturnMixer } from './returnMixer.ts'

type Message = { clear?: boolean; producerId?: string; noSamples?: number; data?: ArrayBuffer }

export default class HeskGuestReturnPlayer extends AudioWorkletProcessor {
  private readonly mixer = new ReturnMixer()

  constructor() {
    super()
    this.port.onmessage = ({ data: { clear, producerId, noSamples, data } }: MessageEvent<Message>) => {
      if (clear) this.mixer.clear()
      else if (producerId && noSamples && data)
        this.mixer.add({ producerId, noSamples, samples: new Float32Array(data) })
    }
  }
  process(_inputs: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    this.mixer.mixInto(output)
    return true
  }
}
registerProcessor('hesk-guest-return-player', HeskGuestReturnPlayer)
