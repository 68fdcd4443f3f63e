import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { browserGone, type CdpPipe } from './cdpPipe.ts'

/** A public key fixes the extension's id, which a launch flag must name before the extension exists. */
const publicKey =
  'MIIBIjANBgkqhkiG9w0BAQEFAAOCAQ8AMIIBCgKCAQEAoyP5McGfYAzzeWkmZe+3oJOSrJfENC4OLr8ReGdWFWetdOpAxc+Fq3x1fxSMaJ6VllwWtBkYf5+NWFmIFGTh5Wnkwv+PTkRq90v/7PILT9TyuivSAsEM5mE5VD/cr/dAYqrlaeei83OL92pZuJ/7+poVPFy1N4fe1Awl2LSt7wabMqGmI5zzJ35R5UcCt4d9ncwOL+xl714BC269VWXwYSdt8AFCbZd2PEAsL4SKVWmas+q31iiowddIfed+Urp5mccTItHXmcsECzUzcYaOK9j9rsYQC3/9Ef/naPgAXNiAQDhYaOwm0c7BglZyt+LC5sMeeGXsc20hrn/xcFHPrwIDAQAB'
export const extensionId = Array.from(
  createHash('sha256').update(Buffer.from(publicKey, 'base64')).digest('hex').slice(0, 32),
)
  .map((digit) => String.fromCharCode(97 + parseInt(digit, 16)))
  .join('')

const manifest = {
  manifest_version: 3,
  name: 'Hesk Editor windows',
  version: '1.0',
  key: publicKey,
  background: { service_worker: 'worker.js' },
  permissions: ['tabs', 'system.display', 'tabCapture', 'processes', 'power', 'idle'],
}

/** Reaches window functions that the control protocol lacks. */
export interface PrivateExtension {
  /** Evaluates an expression over `chrome.…` and answers its value. */
  call<Answer = unknown>(expression: string): Promise<Answer>
  /** Hands on what `chrome.<event>` reports, or what a script in the worker gives to its function `report`. */
  on(event: string, listener: (...values: never[]) => void, script?: string): void
}

export async function writeExtension(folder: string): Promise<string> {
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest))
  await writeFile(join(folder, 'worker.js'), '')
  return folder
}

interface Evaluated {
  result: { value?: unknown }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

export async function loadExtension(cdp: CdpPipe, folder: string): Promise<PrivateExtension> {
  const listeners = new Map<string, { script: string; listener: (...values: never[]) => void }>()
  let session = ''
  const evaluate = async (expression: string) => {
    const answer = await cdp.send<Evaluated>(
      'Runtime.evaluate',
      { expression, awaitPromise: true, returnByValue: true },
      session,
    )
    const problem = answer.exceptionDetails
    if (problem) throw new Error(problem.exception?.description ?? problem.text)
    return answer.result.value
  }
  const report = (event: string, script: string) =>
    evaluate(`{
      const report = (...values) => heskEvent(JSON.stringify([${JSON.stringify(event)}, ...values]))
      ${script}
    } void 0`)

  let connect = () => {}
  let giveUp = (_error: Error) => {}
  let isConnected = false
  const awaitWorker = () => {
    const worker = new Promise<void>((resolve, reject) => {
      connect = () => {
        isConnected = true
        resolve()
      }
      giveUp = reject
    })
    // Often nobody waits for it.
    worker.catch(() => {})
    return worker
  }
  let connected = awaitWorker()
  void cdp.ended.then(() => giveUp(new Error(browserGone)))
  const load = () => cdp.send('Extensions.loadUnpacked', { path: folder })
  const greet = async () => {
    await cdp.send('Runtime.runIfWaitingForDebugger', {}, session)
    await cdp.send('Runtime.enable', {}, session)
    await cdp.send('Runtime.addBinding', { name: 'heskEvent' }, session)
    while (!(await evaluate('Boolean(globalThis.chrome?.windows)'))) await wait(5)
    // The worker may have been started anew; its listeners went with the old one.
    for (const [event, { script }] of listeners) await report(event, script)
    connect()
  }
  cdp.on<{ sessionId: string; targetInfo: { type: string; url: string } }>('Target.attachedToTarget', (target) => {
    if (target.targetInfo.type !== 'service_worker' || !target.targetInfo.url.includes(extensionId)) return
    session = target.sessionId
    greet().catch((error) => console.warn('[shell] The worker for windows ended early:', error))
  })
  // It dies with the network's process too. Nobody else starts it again, and no window could open any more.
  cdp.on('Inspector.targetCrashed', (_nothing, from) => {
    if (from !== session) return
    // Whoever still waits for the one that died waits for the next.
    if (isConnected) connected = awaitWorker()
    isConnected = false
    cdp.failCalls(session, 'The worker for windows has ended.')
    load().catch((error) => console.error('[shell] No windows can be opened:', error))
  })
  cdp.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }, from) => {
    if (name !== 'heskEvent' || from !== session) return
    const [event, ...values] = JSON.parse(payload) as [string, ...never[]]
    listeners.get(event)?.listener(...values)
  })
  await load()
  await connected
  return {
    call: async <Answer>(expression: string) => {
      await connected
      return (await evaluate(expression)) as Answer
    },
    on(event, listener, script = `chrome.${event}.addListener(report)`) {
      listeners.set(event, { script, listener })
      report(event, script).catch((error) => console.error(`[shell] No reports of ${event}:`, error))
    },
  }
}
