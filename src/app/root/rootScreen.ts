import { hasHost } from '../../services/app/hasHost.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'

const isSet = (flag: unknown) => flag === '1' || flag === 'true'
/** Both are fixed when the pages are built. */
const REQUIRE_AUTH = isSet(import.meta.env?.VITE_REQUIRE_AUTH)
const IS_WEB_EDITION = isSet(import.meta.env?.VITE_WEB_EDITION)

const enteredKey = 'hesk-editor-entered'
/** The person has passed the page that greets visitors of the web edition. */
export const hasEnteredEditor = (): boolean => readLocal(enteredKey) === true
export const enterEditor = (): void => void writeLocal(enteredKey, true)

interface Facts {
  isLoading: boolean
  isSignedIn: boolean
  hasEntered: boolean
  /** The editor was open already, with somebody's work in it. */
  wasOpen?: boolean
  /** An output is on. */
  isShowing?: boolean
}
/** What the window shows; the first that holds. "locked" is the editor with the sign-in page over it. */
export function chooseRootScreen(
  { isLoading, isSignedIn, hasEntered, wasOpen, isShowing }: Facts,
  { requiresSignIn, isForWeb } = { requiresSignIn: REQUIRE_AUTH, isForWeb: IS_WEB_EDITION },
): 'waiting' | 'sign-in' | 'locked' | 'landing' | 'editor' {
  // A sign-in that runs out in the middle of a service must not take the controls away.
  if (requiresSignIn && !isForWeb && wasOpen) return isLoading || isSignedIn || isShowing ? 'editor' : 'locked'
  if (requiresSignIn && isLoading) return 'waiting'
  if (requiresSignIn && !isForWeb && !isSignedIn) return 'sign-in'
  return isForWeb && !hasHost() && !isSignedIn && !hasEntered ? 'landing' : 'editor'
}
