import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { findFfmpegCard } from './ffmpegCard.ts'
import { buildDecklinkDiagnostics } from './timeline/decklinkTimeline.ts'
import { EMPTY_TICK_HISTOGRAM, extendTickReport, type PresentRecord } from './timeline/records.ts'

const standIn = `#!/bin/sh
case "$*" in
  *-devices*) echo " DE decklink        Blackmagic DeckLink output" ;;
  *-sinks*) printf 'Auto-detected sinks for decklink:\\n  55:0a:00 [Mini Monitor] (none)\\n' ;;
  *-list_formats*) printf '\\tHi50\\t1920x1080 at 25000/1000 fps (interlaced, upper field first)\\n\\thp59\\t16x720 at 60000/1001 fps\\n' >&2; exit 1 ;;
  *) echo "$*" > "$0.values"; cat <&3 > "$0.sound" & cat > "$0.pictures"; wait ;;
esac`

it('drives a card through an ffmpeg that was built for it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-card-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const program = join(folder, 'ffmpeg')
  writeFileSync(program, standIn, { mode: 0o755 })
  expect(await findFfmpegCard('true')).toBeNull()
  const card = (await findFfmpegCard(program))!
  expect(await card.listDevices()).toMatchObject([
    { name: 'Mini Monitor', persistentId: '55:0a:00', supportsExternalKeying: false },
  ])
  expect(await card.listSupportedModes(0)).toEqual([{ mode: '720p5994' }])
  await expect(card.openOutput({ persistentId: '-y', displayMode: '720p5994' })).rejects.toThrow('not connected')
  const { id } = await card.openOutput({ persistentId: '55:0a:00', displayMode: '720p5994' })
  card.scheduleFrame(id, new Uint8Array(16 * 720 * 4).fill(9))
  await vi.waitFor(() => expect(statSync(`${program}.sound`).size).toBeGreaterThan(0), 20_000)
  await card.closeOutput(id)
  expect(readFileSync(`${program}.pictures`).at(-1)).toBe(9)
  expect(readFileSync(`${program}.values`, 'utf8')).toContain(
    '-pix_fmt uyvy422 -r 60000/1001 -preroll 0.1 -f decklink 55:0a:00',
  )
}, 60_000)

it('finds a burst of bad frames, and what the page did during it and outside', () => {
  const entries = [0, 1000, 2500, 5000].map((ms) => ({
    hostNs: ms * 1e6,
    result: 'dropped',
    repeat: false,
    ringDepth: 2,
    scheduledAheadFrames: 1,
  }))
  const present = (tickAtMs: number, renderMs: number): PresentRecord => {
    return {
      tickAtMs,
      renderMs,
      outcome: 'presented',
      queueWaitMs: 0,
      uploadMs: 0,
      commitMs: -1,
      tickToDoneMs: renderMs,
      videoFrames: 1,
    }
  }
  const anchor = { monotonic: 100_000, wallMs: 7000 }
  const older = extendTickReport(undefined, { anchor, presents: [present(30_000, 99), present(100_500, 40)] })
  const tick = extendTickReport(older, { anchor, presents: [present(104_000, 2)] })
  const native = { entries, overwritten: 0, tick: EMPTY_TICK_HISTOGRAM }
  const input = {
    destinationId: 'a',
    header: null,
    paints: [],
    mainStalls: [],
    nativeAnchor: { monotonic: 0, wallMs: 7000 },
  }
  expect(buildDecklinkDiagnostics({ ...input, native, tick }).summary).toMatchObject({
    frameIntervalMs: { p50: 1500, p95: 2500, max: 2500 },
    lateBursts: [{ spanMs: 2500, count: 3, dropped: 3, minMarginMs: null }],
    present: {
      presents: 2,
      over33ms: 1,
      bursts: [{ startWallMs: 7000, meanRenderMs: 40 }],
      outsideBursts: { meanRenderMs: 2 },
    },
  })
  expect(buildDecklinkDiagnostics({ ...input, native: null, tick: null }).summary).toMatchObject({
    frames: 0,
    ringDepth: { min: 0, max: 0 },
    marginMs: null,
    present: { minReadyState: -1, bursts: [], outsideBursts: null },
  })
})
