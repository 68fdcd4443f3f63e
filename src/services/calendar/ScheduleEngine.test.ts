import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ScheduleEngine } from './ScheduleEngine.ts'
import type { Schedule } from './schedules.ts'

const at = (clock: string) => new Date(`2027-01-10T${clock}`).getTime()
const until = (clock: string) => vi.advanceTimersByTimeAsync(at(clock) - Date.now())
const schedule = (
  id: string,
  clock: string,
  durationMinutes: number | null,
  more: Partial<Schedule> = {},
): Schedule => ({
  id,
  name: id,
  enabled: true,
  start: `2027-01-10T${clock}`,
  durationMinutes,
  content: { projectId: 'library', fileId: id, kind: 'presentation' },
  armDestinationIds: ['lobby'],
  endAction: 'clear',
  ...more,
})

function startEngine(...schedules: Schedule[]) {
  const room = { onAir: null as string | null, loaded: '', armed: new Set(['stage']), runs: [] as string[] }
  let changed = () => {}
  let takenOverUntil = 0
  const begin = () =>
    new ScheduleEngine(
      {
        loadSchedules: async () => schedules,
        subscribeSchedules: (listener) => ((changed = listener), () => {}),
        async recordLastRun(id, { outcome, detail }) {
          room.runs.push([id, outcome, detail].join(' ').trim())
          changed()
        },
      },
      {
        loadContent: async ({ fileId }) => (room.loaded = fileId),
        findDestination: (id) =>
          id === 'gone' ? undefined : { kind: 'popout', status: room.armed.has(id) ? 'armed' : 'not-armed' },
        arm: async (id) => void room.armed.add(id),
        disarm: async (id) => void room.armed.delete(id),
        playFirstSlide: async () => room.loaded !== 'empty' && Boolean((room.onAir = room.loaded)),
        deckLoaded: () => room.loaded,
        deckOnAir: () => room.onAir,
        clearAll: async () => void (room.onAir = null),
        noteTakenOver: (startMs) => void (takenOverUntil = startMs),
        takenOverUntil: () => takenOverUntil,
      },
    )
  let engine = begin()
  engine.start()
  const restart = () => {
    engine.stop()
    engine = begin()
    engine.start()
  }
  return { room, seen: () => [room.onAir, ...room.armed], changed: () => changed(), restart }
}

beforeEach(() => void vi.useFakeTimers({ now: at('09:00') }))
afterEach(() => void vi.useRealTimers())

test('a later schedule takes over, and the first resumes and turns off only what it turned on', async () => {
  const { room, seen } = startEngine(
    schedule('a', '10:00', 60, { armDestinationIds: ['lobby', 'stage', 'gone'] }),
    schedule('b', '10:30', 15, { armDestinationIds: ['lobby', 'hall'] }),
  )
  await until('09:59:59')
  expect(seen()).toEqual([null, 'stage'])
  await until('10:30')
  expect(seen()).toEqual(['b', 'stage', 'lobby', 'hall'])
  await until('10:45')
  expect(seen()).toEqual(['a', 'stage', 'lobby'])
  await until('11:00')
  expect(seen()).toEqual([null, 'stage'])
  const played = 'a ok Missing destinations: gone'
  expect(room.runs).toEqual([played, 'a skipped Superseded by "b"', 'b ok', played])
})

test('one that ends while it is parked leaves the screens to the one that plays', async () => {
  const { seen } = startEngine(schedule('a', '10:00', 30), schedule('b', '10:15', 45))
  await until('10:40')
  expect(seen()).toEqual(['b', 'stage', 'lobby'])
  await until('11:00')
  expect(seen()).toEqual([null, 'stage'])
})

test('its end does not darken a service that has begun', async () => {
  const { room, seen } = startEngine(schedule('loop', '09:30', 30))
  await until('09:59')
  room.onAir = 'first song'
  await until('10:01')
  expect(seen()).toEqual(['first song', 'stage', 'lobby'])
})

test('no loop comes back into a service that has begun, not even after a restart', async () => {
  const { room, restart } = startEngine(schedule('loop', '09:30', null), schedule('countdown', '09:55', 5))
  await until('09:40')
  room.onAir = null
  restart()
  await until('09:41')
  expect(room.onAir).toBe('loop')
  await until('09:59')
  expect(room.onAir).toBe('countdown')
  room.onAir = 'first song'
  await until('10:01')
  expect(room.onAir).toBe('first song')
  restart()
  await until('10:02')
  expect(room.onAir).toBe('first song')
})

test('a loop that somebody went back to comes back after a restart', async () => {
  const { room, restart } = startEngine(schedule('loop', '09:30', null))
  await until('09:40')
  room.onAir = 'notices'
  await until('09:41')
  room.onAir = 'loop'
  await until('09:42')
  room.onAir = null
  restart()
  await until('09:43')
  expect(room.onAir).toBe('loop')
})

test.each([
  ['holds', [schedule('a', '10:00', 5, { endAction: 'hold' })], 'a', ['a ok']],
  ['has no end', [schedule('a', '10:00', null)], 'a', ['a ok']],
  ['lasts no time or never starts', [schedule('a', '10:00', 0), schedule('b', 'never', 5)], null, []],
  ['has no slides', [schedule('empty', '10:00', 90)], null, ['empty error Loaded content has no slides to play.']],
  ['ties', [schedule('b', '10:00', 90), schedule('a', '10:00', 90)], 'b', ['a skipped Superseded by "b"', 'b ok']],
  ['repeats', [schedule('a', '10:00', 90, { start: '2026-01-04T10:00', rrule: 'FREQ=WEEKLY' })], 'a', ['a ok']],
])('a schedule that %s', async (_what, schedules, onAir, runs) => {
  const { room } = startEngine(...schedules)
  await until('11:00')
  expect(room).toMatchObject({ onAir, runs })
})

test('pausing one that plays ends it at once', async () => {
  const playing = schedule('a', '08:30', 60)
  const { seen, changed } = startEngine(playing)
  await until('09:00:01')
  expect(seen()).toEqual(['a', 'stage', 'lobby'])
  playing.enabled = false
  changed()
  await until('09:00:02')
  expect(seen()).toEqual([null, 'stage'])
})
