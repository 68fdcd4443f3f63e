import { join } from 'node:path'
import { promisify } from 'node:util'
import { fourCCs } from '../../bridge/pixelFormats.ts'
import type { NdiAddress, NdiBindings, NdiPicture } from './ndiBindings.ts'

type Koffi = (typeof import('koffi'))['default']
type Library = ReturnType<Koffi['load']>

const values = {
  progressive: 1,
  /** The runtime stamps picture and sound by one clock of its own. */
  stampedAtSending: 2n ** 63n - 1n,
  uyvyOrBgra: 1,
  highestBandwidth: 100,
  capturedVideo: 1,
}

/** Where the runtime's installers put it. None is shipped with the program. */
function runtimePaths(): string[] {
  const folders = [process.env.NDI_RUNTIME_DIR_V6, process.env.NDI_RUNTIME_DIR_V5].filter(
    (folder) => folder !== undefined,
  )
  const within = (...names: string[]) => folders.flatMap((folder) => names.map((name) => join(folder, name)))
  if (process.platform === 'win32') return within('Processing.NDI.Lib.x64.dll')
  if (process.platform === 'darwin') return [...within('libndi.dylib'), '/usr/local/lib/libndi.dylib']
  return [...within('libndi.so.6', 'libndi.so.5'), 'libndi.so.6', 'libndi.so.5']
}

function describeCalls(koffi: Koffi, library: Library) {
  const record = (fields: Record<string, string | ReturnType<Koffi['struct']>>) => koffi.struct(fields)
  const source = record({ name: 'str', urlAddress: 'str' })
  const video = record({
    xres: 'int',
    yres: 'int',
    fourCC: 'int',
    frameRateN: 'int',
    frameRateD: 'int',
    pictureAspectRatio: 'float',
    format: 'int',
    timecode: 'int64',
    data: 'void *',
    lineStrideBytes: 'int',
    metadata: 'void *',
    timestamp: 'int64',
  })
  const audio = record({
    sampleRate: 'int',
    noChannels: 'int',
    noSamples: 'int',
    timecode: 'int64',
    fourCC: 'int',
    data: 'void *',
    channelStrideBytes: 'int',
    metadata: 'void *',
    timestamp: 'int64',
  })
  const sender = record({ name: 'str', groups: 'str', clockVideo: 'bool', clockAudio: 'bool' })
  const finder = record({ showLocalSources: 'bool', groups: 'str', extraAddresses: 'str' })
  const receiver = record({ source, colorFormat: 'int', bandwidth: 'int', allowFields: 'bool', name: 'str' })
  const [any, to] = ['void *', koffi.pointer]
  const call = (name: string, answer: string, ...takes: Parameters<Library['func']>[3]) =>
    library.func(`NDIlib_${name}`, answer, takes)
  /** On a thread of Node's pool: these wait for the network, or compress a picture. */
  const slow = (...described: Parameters<typeof call>) =>
    promisify(call(...described).async) as (...given: unknown[]) => Promise<unknown>
  return {
    records: { source, video },
    initialize: call('initialize', 'bool'),
    createSender: slow('send_create', any, to(sender)),
    sendVideo: slow('send_send_video_v2', 'void', any, to(video)),
    sendAudio: slow('send_send_audio_v3', 'void', any, to(audio)),
    destroySender: slow('send_destroy', 'void', any),
    createFinder: slow('find_create_v2', any, to(finder)),
    listSources: call('find_get_current_sources', any, any, koffi.out(to('uint32'))),
    destroyFinder: call('find_destroy', 'void', any),
    createReceiver: slow('recv_create_v3', any, to(receiver)),
    capture: slow('recv_capture_v2', 'int', any, any, any, any, 'uint32'),
    freeVideo: call('recv_free_video_v2', 'void', any, any),
    destroyReceiver: slow('recv_destroy', 'void', any),
  }
}

/** The runtime crashes the process when something is used while or after it is destroyed. */
function guard(instance: unknown, what: string, destroy: (instance: unknown) => Promise<unknown>) {
  if (!instance) throw new Error(`The NDI runtime could not open ${what}.`)
  const running = new Set<Promise<unknown>>()
  let ending: Promise<unknown> | null = null
  return {
    call<Answer>(this: void, work: (instance: unknown) => Promise<Answer>): Promise<Answer> {
      if (ending) return Promise.reject(new Error('It was closed.'))
      const own = work(instance).finally(() => running.delete(own))
      running.add(own)
      return own
    },
    destroy: async (): Promise<void> => {
      await (ending ??= Promise.allSettled(running).then(() => destroy(instance)))
    },
  }
}

function bind(koffi: Koffi, library: Library): NdiBindings {
  const calls = describeCalls(koffi, library)
  if (!calls.initialize()) throw new Error("The runtime doesn't run on this processor.")
  const stamps = { timecode: values.stampedAtSending, metadata: null, timestamp: 0 }

  async function capture(instance: unknown, timeoutMs: number): Promise<NdiPicture> {
    const frame = Buffer.alloc(koffi.sizeof(calls.records.video))
    if ((await calls.capture(instance, frame, null, null, timeoutMs)) !== values.capturedVideo)
      throw new Error('No picture came in time.')
    try {
      const { xres, yres, fourCC, lineStrideBytes, data } = koffi.decode(frame, calls.records.video) as NdiPicture
      return {
        xres,
        yres,
        fourCC,
        lineStrideBytes,
        data: new Uint8Array(koffi.view(data, yres * lineStrideBytes)).slice(),
      }
    } finally {
      calls.freeVideo(instance, frame)
    }
  }

  return {
    async createSender(name) {
      const made = await calls.createSender({ name, groups: null, clockVideo: false, clockAudio: false })
      const { call, destroy } = guard(made, `a sender named "${name}"`, calls.destroySender)
      return {
        video: (frame) =>
          call((sender) => calls.sendVideo(sender, { ...frame, ...stamps, format: values.progressive })),
        audio: (block) =>
          call((sender) => calls.sendAudio(sender, { ...block, ...stamps, fourCC: fourCCs.planarFloat })),
        destroy,
      }
    },
    async createFinder() {
      let finder = await calls.createFinder({ showLocalSources: true, groups: null, extraAddresses: null })
      if (!finder) throw new Error('The NDI runtime could not look for sources.')
      return {
        sources() {
          const count: [number] = [0]
          const list: unknown = finder && calls.listSources(finder, count)
          const found =
            list && count[0] ? (koffi.decode(list, calls.records.source, count[0]) as Partial<NdiAddress>[]) : []
          return found.map(({ name, urlAddress }) => ({ name: name ?? '', urlAddress: urlAddress ?? '' }))
        },
        destroy() {
          if (finder) calls.destroyFinder(finder)
          finder = null
        },
      }
    },
    async createReceiver(source, name) {
      const wanted = {
        source,
        name,
        colorFormat: values.uyvyOrBgra,
        bandwidth: values.highestBandwidth,
        allowFields: false,
      }
      const { call, destroy } = guard(await calls.createReceiver(wanted), `"${source.name}"`, calls.destroyReceiver)
      return { video: (timeoutMs) => call((receiver) => capture(receiver, timeoutMs)), destroy }
    },
  }
}

export async function openNdiRuntime(paths = runtimePaths()): Promise<NdiBindings> {
  let cause = 'NDI_RUNTIME_DIR_V6 is not set.'
  for (const path of paths) {
    try {
      const { default: koffi } = await import('koffi')
      return bind(koffi, koffi.load(path))
    } catch (error) {
      cause = error instanceof Error ? error.message : String(error)
    }
  }
  throw new Error(
    `Failed to load native NDI module. Install the free NDI runtime (NDI Tools) from ndi.video. Cause: ${cause}`,
  )
}
