import { hasHost } from '../../services/app/hasHost.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'

const isSet = (flag: unknown) => flag === '1' || flag === 'true'
/** Fixed when the pages are built. */
export const edition = {
  requiresSignIn: isSet(import.meta.env?.VITE_REQUIRE_AUTH),
  isForWeb: isSet(import.meta.env?.VITE_WEB_EDITION),
}

const enteredKey = 'hesk-editor-entered'
/** The person has passed the page that greets visitors of the web edition. */
export const hasEnteredEditor = (): boolean => readLocal(enteredKey) === true
export const enterEditor = (): void => void writeLocal(enteredKey, true)

interface Facts {
  isLoading: boolean
  isSignedIn: boolean
  hasEntered: boolean
}
/** What the window shows; the first that holds. */
export function chooseRootScreen(
  { isLoading, isSignedIn, hasEntered }: Facts,
  { requiresSignIn, isForWeb } = edition,
): 'waiting' | 'sign-in' | 'landing' | 'editor' {
  if (requiresSignIn && isLoading) return 'waiting'
  if (requiresSignIn && !isForWeb && !isSignedIn) return 'sign-in'
  return isForWeb && !hasHost() && !isSignedIn && !hasEntered ? 'landing' : 'editor'
}
