import { useEffect } from 'react'
import { loadBundledFonts } from '../../services/fonts/fontReadiness.ts'
import { listFieldsOf, renderForRequest, type RenderRequest } from './renderForRequest.ts'

interface Job {
  id: string
  kind: 'fields' | 'render'
  payload: unknown
}
const run = ({ kind, payload }: Job): Promise<unknown> =>
  kind === 'fields' ? listFieldsOf((payload as { file: string }).file) : renderForRequest(payload as RenderRequest)

/** Answers one job after the other; ends with the page. */
function answerJobs(): (() => void) | undefined {
  const worker = globalThis.desktopAPI?.renderApi?.worker
  if (!worker) {
    console.error('[renderWorker] The render API needs the desktop app.')
    return
  }
  void loadBundledFonts()
  const stop = worker.onJob((job) => {
    run(job).then(
      (value) => worker.result({ id: job.id, ok: true, value }),
      (error: unknown) => {
        worker.result({ id: job.id, ok: false, error: error instanceof Error ? error.message : String(error) })
      },
    )
  })
  Object.assign(window, { __heskRenderWorkerReady: true })
  worker.ready()
  return stop
}

/** Draws slides for the render interface. Nobody sees this page. */
export function RenderWorkerPage() {
  useEffect(answerJobs, [])
  return null
}
