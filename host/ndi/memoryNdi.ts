import { DeviceProbe, publishMemoryDevice } from '../automation/memoryDevices.ts'
import type { NdiBindings, NdiPicture } from './ndiBindings.ts'

interface Source {
  probe: DeviceProbe
  waiting: Set<(picture: NdiPicture) => void>
}

/** A network of one machine, on which every sender can be found and received. */
export class MemoryNdi implements NdiBindings {
  readonly sources = new Map<string, Source>()
  receivers = 0

  async createSender(name: string) {
    const sourceName = `MEMORY (${name})`
    const source: Source = { probe: new DeviceProbe(), waiting: new Set() }
    this.sources.set(sourceName, source)
    return {
      async video(picture: NdiPicture) {
        source.probe.notePicture(picture.data, picture.xres, picture.yres)
        for (const receive of source.waiting) receive({ ...picture, data: Uint8Array.from(picture.data) })
      },
      audio: async ({ data }: { data: Uint8Array }) => source.probe.noteSound(data),
      destroy: async () => void this.sources.delete(sourceName),
    }
  }
  async createFinder() {
    const sources = () => Array.from(this.sources.keys(), (name) => ({ name, urlAddress: '127.0.0.1:5961' }))
    return { sources, destroy() {} }
  }
  async createReceiver({ name }: { name: string }) {
    this.receivers++
    const video = (timeoutMs: number) =>
      new Promise<NdiPicture>((resolve, reject) => {
        const waiting = this.sources.get(name)?.waiting
        const receive = (picture?: NdiPicture) => {
          clearTimeout(timer)
          waiting?.delete(receive)
          if (picture) resolve(picture)
          else reject(new Error('No picture came in time.'))
        }
        const timer = setTimeout(receive, timeoutMs)
        waiting?.add(receive)
      })
    return { video, destroy: async () => void (this.receivers -= 1) }
  }
}

export const memoryNdi = new MemoryNdi()
publishMemoryDevice('ndi', memoryNdi)
