import { loadScheduleRegistry, subscribeSchedules } from '../../services/calendar/scheduleStore.ts'

/** The engine comes with the first schedule: most workspaces never have one. The answer ends it. */
export function watchSchedules(): () => void {
  let engine: Promise<{ start(): void; stop(): void }> | undefined
  let isOver = false
  const check = async () => {
    // A file that is out of reach now is the engine's to try again.
    const isWanted = await loadScheduleRegistry().then((schedules) => schedules.length > 0, Boolean)
    if (!isWanted || isOver) return
    engine ??= import('./scheduleStage.ts').then(({ scheduleEngine }) => scheduleEngine)
    ;(await engine).start()
  }
  const unsubscribe = subscribeSchedules(() => void check())
  void check()
  return () => {
    isOver = true
    unsubscribe()
    void engine?.then((started) => started.stop())
  }
}
