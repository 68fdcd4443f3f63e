import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import type { PopoutAnswer, PopoutOptions } from '../../bridge/areas/outputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { decodeFrame, encodeFrame } from '../../bridge/wire.ts'
import type { OutputSlidePayload } from '../../src/layers/renderState.ts'
import { readLaunch } from '../launch.ts'
import { startReadyPhase } from '../readyPhase.ts'
import { MemoryShell, memoryDisplay } from '../shell/memoryShell.ts'
import type { MemoryWin } from '../shell/memoryWindow.ts'

const api = desktopApi.orvanePopout
export const desk = memoryDisplay('Desk', 0)
export const hall = memoryDisplay('Hall', 1920)

/** The whole host over windows in memory, asked as the editor asks it. */
export async function startOutputs() {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-outputs-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const shell = new MemoryShell([desk, hall])
  const host = await startReadyPhase(shell, readLaunch([`--user-data-dir=${folder}`], {}), () => {})
  onTestFinished(() => host.quit())
  const editor = host.mainWindow() as MemoryWin
  let lastId = 0
  const ask = async <Answer>(member: { channel: string }, record: object): Promise<Answer> => {
    const id = ++lastId
    editor.deliver(encodeFrame({ kind: 'request', id, channel: member.channel, values: [record] }))
    const answers = () => editor.posted.map(decodeFrame).filter((frame) => 'id' in frame && frame.id === id)
    await vi.waitFor(() => expect(answers()).toHaveLength(1), 10_000)
    const answer = answers()[0]! as unknown as { value: Answer; message?: string }
    if (answer.message) throw new Error(answer.message)
    return answer.value
  }
  return {
    ask,
    folder,
    shell,
    host,
    editor,
    open: (destinationId: string, opts: PopoutOptions = {}) => ask<PopoutAnswer>(api.open, { destinationId, opts }),
    close: (destinationId: string) => ask(api.close, { destinationId }),
    post: (destinationId: string, payload: OutputSlidePayload) => ask(api.postSlide, { destinationId, payload }),
    currentPayload: (outputKey: string) => ask(api.requestCurrentPayload, { outputKey }),
    outputs: () => shell.windows().filter(({ url }) => url.includes('#orvane-popout?')),
    pushed: (member: { channel: string }) =>
      editor.posted
        .map(decodeFrame)
        .flatMap((frame) => (frame.kind === 'push' && frame.channel === member.channel ? frame.values : [])),
  }
}
