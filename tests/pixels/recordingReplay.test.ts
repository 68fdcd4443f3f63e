import { page, userEvent } from 'vitest/browser'
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { record } from 'rrweb'
import { expect, test, vi } from 'vitest'
import { buildRecordingZip } from '../../src/app/observability/recordingZip.ts'
import { SessionRecordingTrace } from '../../src/services/app/SessionRecordingTrace.ts'
import { RecordingReplayViewer } from '../../src/app/replay/RecordingReplayViewer.tsx'

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function recordSession() {
  const canvas = document.body.appendChild(document.createElement('canvas'))
  const pen = canvas.getContext('2d')!
  const painting = setInterval(
    () => ((pen.fillStyle = `hsl(${performance.now() / 5} 80% 50%)`), pen.fillRect(0, 0, 300, 150)),
    30,
  )
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: 'video/webm' })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => void parts.push(data)
  const word = document.body.appendChild(document.createElement('h1'))
  word.textContent = 'Before'
  const session = new SessionRecordingTrace()
  const startedAt = performance.now()
  session.start()
  session.push({ type: 'action', name: 'setTitle' })
  const stop = record({ emit: (event) => session.pushReplayEvent(event) })!
  recorder.start()
  session.markVideoStart()
  await wait(1000)
  const changedAtMs = performance.now() - startedAt
  word.textContent = 'After'
  await wait(1000)
  const ended = new Promise((resolve) => (recorder.onstop = resolve))
  recorder.stop()
  await ended
  stop()
  clearInterval(painting)
  document.body.replaceChildren()
  const [trace, replayEvents] = [session.getTrace(), session.getReplayEvents()]
  const videoBlob = new Blob(parts)
  const meta = session.finalize({ app: 'Hesk Editor' })
  return { changedAtMs, ...(await buildRecordingZip({ meta, trace, replayEvents, videoBlob })) }
}

test('shows what the page showed at each moment, and its video with it', async () => {
  const { blob, filename, changedAtMs } = await recordSession()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(RecordingReplayViewer))
  const input = page.getByLabelText('Recording', { exact: true })
  await userEvent.upload(input, new File(['no zip of ours'], 'other.zip'))
  await userEvent.upload(input, new File([blob], filename))
  await expect.element(page.getByText('Custom events (1)')).toBeVisible()
  const shown = () => document.querySelector('iframe')?.contentDocument?.querySelector('h1')?.textContent
  await vi.waitFor(() => expect(shown()).toBe('Before'))

  const position = page.getByRole('slider', { name: 'Position' })
  await position.fill(String(Math.round(changedAtMs) + 700))
  await vi.waitFor(() => expect(shown()).toBe('After'))
  const video = document.querySelector('video')!
  await vi.waitFor(() => expect(video.currentTime).toBeGreaterThan(1.3))
  await position.fill('100')
  await vi.waitFor(() => expect([shown(), video.currentTime < 0.4]).toEqual(['Before', true]))
  await page.getByRole('button', { name: 'Play' }).click()
  await vi.waitFor(() => expect(shown()).toBe('After'), { timeout: 5000 })
  root.unmount()
})
