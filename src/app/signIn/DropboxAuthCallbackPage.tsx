import { finishDropboxSignIn } from '../../services/projectFolder/storage/dropbox/connectDropbox.ts'
import { SignInCallback } from './SignInCallback.tsx'

/** An open box seen from above: five tiles. */
const box =
  'M14 4 2 12l12 8 12-8zM38 4 26 12l12 8 12-8zM14 20 2 28l12 8 12-8zM38 20 26 28l12 8 12-8zM26 32l-12 8 12 8 12-8z'
const icon = (
  <svg width="64" height="64" viewBox="0 0 52 52" fill="currentColor">
    <path d={box} />
  </svg>
)

const answer = new URLSearchParams(location.search)
// A code works once, and has no business in the history.
history.replaceState(null, '', location.pathname)
const outcome = finishDropboxSignIn(answer)

export const DropboxAuthCallbackPage = () => (
  <SignInCallback service="Dropbox" icon={icon} color="#4a9eff" outcome={outcome} />
)
