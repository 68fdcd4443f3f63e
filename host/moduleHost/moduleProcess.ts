import { fork } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import type { HostToModuleEventsV0, ModuleToHostEventsV0 } from '@companion-module/base/dist/host-api/api.js'
import type { IpcWrapper } from '@companion-module/base/dist/host-api/ipc-wrapper.js'
import type { InstalledModule } from './installedModules.ts'

type Heard = ModuleToHostEventsV0
/** What a module may ask of its host; anything else is answered as unknown. */
export type ModuleListeners = { [Name in keyof Heard]?: (message: Parameters<Heard[Name]>[0]) => unknown }
export interface ModuleProcess {
  /** Its calls fail at once when the process is gone. */
  ask: IpcWrapper<HostToModuleEventsV0, Heard>['sendWithCb']
  /** Fulfilled when the module has shown the token that it was started with. */
  registered: Promise<void>
  /** Tells how it ended. */
  ended: Promise<string>
  kill(): Promise<unknown>
}

const ANSWER_WITHIN_MS = 15_000
/** What a program needs to run at all. The host's own keys and addresses are none of a module's business. */
const passedOn = ['PATH', 'HOME', 'USERPROFILE', 'SystemRoot', 'TMPDIR', 'TEMP', 'TMP', 'LANG', 'TZ']
/** An open socket would keep a module alive after a crash of the host. */
const endWithHost = `data:text/javascript,process.on('disconnect',()=>process.exit())`

function forkModule({ entryPath, manifestPath, folder }: InstalledModule, instanceId: string, token: string) {
  const env = Object.fromEntries(passedOn.flatMap((name) => (name in process.env ? [[name, process.env[name]]] : [])))
  return fork(entryPath, [], {
    cwd: folder,
    execArgv: ['--import', endWithHost],
    env: { ...env, MODULE_MANIFEST: manifestPath, CONNECTION_ID: instanceId, VERIFICATION_TOKEN: token },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
}

export async function startModuleProcess(
  module: InstalledModule,
  instanceId: string,
  listeners: ModuleListeners,
): Promise<ModuleProcess> {
  const kit = await import('@companion-module/base/dist/host-api/ipc-wrapper.js')
  const token = randomBytes(24).toString('hex')
  const child = forkModule(module, instanceId, token)
  const ended = new Promise<string>((resolve) => {
    child.once('exit', (code, signal) => resolve(`The module stopped (${signal ?? `code ${code}`}).`))
    child.on('error', (error) => child.pid ?? resolve(`The module could not be started: ${error.message}`))
  })
  const gone = ended.then((how) => Promise.reject(new Error(how)))
  const handlers: Record<string, (message: never) => Promise<unknown>> = Object.create(null)
  const shown = new Promise<void>((resolve, reject) => {
    setTimeout(() => reject(new Error('The module did not start in time.')), ANSWER_WITHIN_MS).unref()
    handlers['register'] = async ({ verificationToken }: { verificationToken?: string }) => {
      if (verificationToken !== token) throw new Error('Wrong token')
      for (const [name, listen] of Object.entries(listeners)) handlers[name] = async (message) => listen(message)
      // After the answer: until it has that, a module takes no other message.
      setImmediate(resolve)
    }
  })
  const send = (message: object) => child.connected && child.send(message, () => {})
  const ipc = new kit.IpcWrapper<HostToModuleEventsV0, Heard>(handlers as never, send, ANSWER_WITHIN_MS)
  child.on('message', (message) => {
    try {
      ipc.receivedMessage(message as never)
    } catch (error) {
      console.warn(`[ModuleHost] ${instanceId} sent something unreadable:`, error)
    }
  })
  return {
    ask: (...asked) => Promise.race([ipc.sendWithCb(...asked), gone]),
    registered: Promise.race([shown, gone]),
    ended,
    kill() {
      child.kill('SIGKILL')
      return ended
    },
  }
}
