import { useEffect, useEffectEvent, useState } from 'react'
import { completeBrowserSignIn, unreachableText, type SignInResult } from '../services/account/signInFlows.ts'
import type { SignInValues, ViewName } from './signInViews.ts'

/** "browser": the form waits for the link with which the browser comes back. */
type Work = 'none' | 'asking' | 'browser'

export function useSignIn() {
  const [view, setView] = useState<ViewName>('sign-in')
  const [values, setValues] = useState<SignInValues>({ email: '', password: '', name: '', code: '' })
  const [work, setWork] = useState<Work>('none')
  const [error, setError] = useState<string | null>(null)
  const change = (part: Partial<SignInValues>) => setValues((former) => ({ ...former, ...part }))
  const goTo = (next: ViewName) => {
    setView(next)
    setError(null)
    setWork((former) => (former === 'browser' ? 'none' : former))
    change({ code: '', ...(next === 'reset' && { password: '' }) })
  }
  const run = async (flow: () => Promise<SignInResult>, next?: ViewName) => {
    setWork('asking')
    setError(null)
    const result = await flow().catch((): SignInResult => ({
      ok: false,
      code: 'unavailable',
      message: unreachableText,
    }))
    setWork(result === 'browser' ? result : 'none')
    if (result === 'browser') return
    if (result.ok) return next && goTo(next)
    if (result.code === 'not-confirmed') goTo('confirm')
    else setError(result.message)
  }
  const finish = useEffectEvent((params: Record<string, string>) => void run(() => completeBrowserSignIn(params)))
  useEffect(() => globalThis.desktopAPI?.onDeepLink?.((link) => link.action === 'auth' && finish(link.params)), [])
  return { view, values, work, error, change, goTo, run }
}
