import { armOutputDiagProbe, readOutputProbe } from './diagnostics/outputProbe.ts'
import type { FramePresenter } from './framePresenter.ts'

const REPORT_EVERY_MS = 2000

/** Lets the output card whose picture this window draws set its pace. Answers the end of it. */
export function followCardTicks(
  presenter: FramePresenter,
  { commits, getBackend }: { commits: boolean; getBackend: () => string | null },
): () => void {
  const outputs = globalThis.desktopAPI?.orvanePopout
  if (!outputs) return () => {}
  let disarm: (() => void) | undefined
  let reportedAt: number | undefined
  const stop = outputs.onCardTick(() => {
    disarm ??= armOutputDiagProbe()
    presenter.externalTick()
    if (commits) outputs.requestCommit()
    const monotonic = performance.now()
    if (monotonic - (reportedAt ??= monotonic) < REPORT_EVERY_MS) return
    reportedAt = monotonic
    const anchor = { monotonic, wallMs: Date.now() }
    const backend = getBackend()
    const readings = { ...presenter.readTickDiagnostics(), ...readOutputProbe() }
    outputs.reportTickDiagnostics({ ...readings, anchor, ...(backend && { rendererBackend: backend }) })
  })
  return () => {
    stop()
    disarm?.()
  }
}
