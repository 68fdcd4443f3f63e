import { useCallback, useState } from 'react'
import { errorText } from '../../services/app/errorText.ts'
import {
  googleSourceId,
  listGoogleCalendars,
  type GoogleCalendarEntry,
} from '../../services/calendar/googleCalendar.ts'
import { checkGoogleDriveConnection, connectGoogleDrive } from '../../services/google/index.ts'
import { useAnswer } from '../useAnswer.ts'

export const sourceOfCalendar = ({ id, summary }: GoogleCalendarEntry) =>
  ({ id: googleSourceId(id), kind: 'google', label: summary, ref: id }) as const

/** The calendars of the Google account; null while none is connected. */
export function useGoogleCalendars() {
  const [attempt, setAttempt] = useState<{ isConnecting?: boolean; problem?: string }>({})
  const { isConnecting = false } = attempt
  const read = useCallback(
    async () => (!isConnecting && (await checkGoogleDriveConnection()) ? listGoogleCalendars() : null),
    [isConnecting],
  )
  const { value: calendars = null, error, isLoading } = useAnswer(read)
  const connect = () => {
    setAttempt({ isConnecting: true })
    connectGoogleDrive().then(
      (isConnected) => setAttempt(isConnected ? {} : { problem: 'Google sign-in was cancelled.' }),
      (failure: unknown) => setAttempt({ problem: errorText(failure, 'Could not connect Google.') }),
    )
  }
  const problem = error ? errorText(error, 'Could not read your Google calendars.') : attempt.problem
  return { calendars, isLoading, isConnecting, problem, connect }
}
export type GoogleCalendars = ReturnType<typeof useGoogleCalendars>
