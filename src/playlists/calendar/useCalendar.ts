import { useEffect, useEffectEvent, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { TimeRange } from '../../services/calendar/dates.ts'
import { subscribeSchedules } from '../../services/calendar/scheduleStore.ts'
import {
  changeCalendarSources,
  loadCalendarSource,
  readCalendarSources,
  type CalendarSource,
  type CalendarSourceResult,
} from '../../services/calendar/sources.ts'

export type SourcesChange = (change: (sources: CalendarSource[]) => CalendarSource[]) => void

const tell = (error: unknown) => toastService.error(errorText(error))
const labelOfDestination = (id: string) =>
  useEditorStore.getState().ovcWorkspace?.destinations.find((destination) => destination.id === id)?.label

function useReloads(reload: () => void): void {
  const onChange = useEffectEvent(reload)
  useEffect(() => {
    const [listener, names] = [() => onChange(), ['pco-auth-changed', 'gdrive-auth-changed']]
    const unsubscribe = subscribeSchedules(listener)
    for (const name of names) window.addEventListener(name, listener)
    return () => {
      unsubscribe()
      for (const name of names) window.removeEventListener(name, listener)
    }
  }, [])
}

/** Each calendar shows as soon as it has answered: a slow feed holds up no other. */
export function useCalendar(range: TimeRange) {
  const [sources, setSources] = useState<CalendarSource[]>([])
  const [answers, setAnswers] = useState<Record<string, CalendarSourceResult & { range: TimeRange }>>({})
  const [round, setRound] = useState(0)
  const reload = () => setRound((count) => count + 1)
  useReloads(reload)
  useEffect(() => void readCalendarSources().then(setSources, tell), [])
  useEffect(() => {
    let isCurrent = true
    for (const source of sources.filter(({ enabled }) => enabled)) {
      void loadCalendarSource(source, { range, labelOfDestination }).then(
        (result) => isCurrent && setAnswers((known) => ({ ...known, [source.id]: { ...result, range } })),
      )
    }
    return () => {
      isCurrent = false
    }
  }, [sources, range, round])
  const shown = sources.filter(({ enabled }) => enabled).map(({ id }) => answers[id])
  const results = shown.flatMap((answer) => answer ?? [])
  const changeSources: SourcesChange = (change) => void changeCalendarSources(change).then(setSources, tell)
  return { sources, results, isLoading: shown.some((answer) => answer?.range !== range), reload, changeSources }
}
