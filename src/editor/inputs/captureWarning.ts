import type { CaptureSource } from '../../../bridge/areas/liveInputs.ts'
import type { OutputDestination } from '../../hooks/editorStore/consoleRecords.ts'

const outputWindowTitle = 'Orvane Output'
const feedback = 'feeds the output back into itself.'

/** Whether capturing a screen or a window would film one of this machine's own outputs. */
export function liveOutputCaptureWarning(
  source: Pick<CaptureSource, 'id' | 'name' | 'isScreen'> | undefined,
  destinations: readonly Pick<OutputDestination, 'kind' | 'status' | 'label' | 'opts'>[],
): string | undefined {
  const armed = destinations.filter(({ status, kind }) => status === 'armed' && /^(popout|native-display)$/.test(kind))
  if (!source || !armed.length) return undefined
  if (!source.isScreen)
    return source.name === outputWindowTitle ? `This window is a live output. Capturing it ${feedback}` : undefined
  const displayId = source.id.split(':')[1] ?? ''
  const there = armed.find(
    ({ kind, opts }) =>
      kind === 'native-display' && (opts['displayId'] as number | undefined)?.toString() === displayId,
  )
  if (there) return `"${there.label}" is live on this screen. Capturing it ${feedback}`
  if (!armed.some(({ kind }) => kind === 'popout')) return undefined
  return `A live output window is open. If it sits on this screen, capturing it ${feedback}`
}
