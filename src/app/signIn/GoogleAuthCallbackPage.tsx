import { finishGoogleSignIn } from '../../services/google/connectGoogleDrive.ts'
import { SignInCallback } from './SignInCallback.tsx'

/** A triangle of three bars. */
const icon = (
  <svg width="64" height="64" viewBox="0 0 48 48" fill="currentColor">
    <path d="M17 5h14l15 26H32z" opacity="0.75" />
    <path d="M15 8l7 12L9 43 2 31z" />
    <path d="M18 33h28l-7 12H11z" opacity="0.55" />
  </svg>
)

const answer = new URLSearchParams(location.search)
// A code works once, and has no business in the history.
history.replaceState(null, '', location.pathname)
const outcome = finishGoogleSignIn(answer)

export const GoogleAuthCallbackPage = () => (
  <SignInCallback service="Google Drive" icon={icon} color="#4a9eff" outcome={outcome} />
)
