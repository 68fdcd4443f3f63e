import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import type { Win } from '../shell/shell.ts'

const noWindow = { ok: false as const, error: 'No window to print.' }

async function printWindow(win: Win) {
  const { ok, reason = '' } = await win.print()
  return ok ? { ok: true as const } : { ok: false as const, error: reason }
}
const makePdf = async (win: Win) => ({ ok: true as const, base64: (await win.pdf()).toString('base64') })

/** Prints the window that asks, as its own print styles show it. */
export function registerPrintHandlers({ router }: Pick<Host, 'router'>): void {
  const answering =
    <Answer>(print: (win: Win) => Promise<Answer>) =>
    async ({ win }: { win: Win }) => {
      if (win.destroyed) return noWindow
      try {
        return await print(win)
      } catch (error) {
        return { ok: false as const, error: error instanceof Error ? error.message : String(error) }
      }
    }
  router.handle(desktopApi.print.current, answering(printWindow))
  router.handle(desktopApi.print.toPDF, answering(makePdf))
}
