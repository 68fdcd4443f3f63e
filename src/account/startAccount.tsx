import { lazy, Suspense } from 'react'
import { framePorts } from '../ui/requests/framePorts.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useStaffStatus } from '../hooks/useStaffStatus.ts'
import {
  isAccountSignedIn,
  loadAccountSession,
  refreshAccountOrg,
  signOutAccount,
} from '../services/account/accountSession.ts'
import {
  loadContentSiteSession,
  refreshContentSiteUser,
  signOutContentSite,
} from '../services/account/contentSiteAccount.ts'
import { getSignedInUser, onAccountSessionChange } from '../services/account/index.ts'
import { getOrgBackend } from '../services/account/orgBackend.ts'

const LazyForm = lazy(async () => ({ default: (await import('./SignInForm.tsx')).SignInForm }))
const LazyModal = lazy(async () => ({ default: (await import('./LoginModal.tsx')).LoginModal }))
const SignInForm = () => (
  <Suspense>
    <LazyForm />
  </Suspense>
)
const LoginModal = ({ open, onClose }: { open: boolean; onClose: () => void }) => (
  <Suspense>{open && <LazyModal onClose={onClose} />}</Suspense>
)

async function logout(): Promise<void> {
  await signOutContentSite()
  await signOutAccount(await getOrgBackend())
}

function tellFrame(): void {
  const { authUser: user, authIsLoading: isLoading } = useEditorStore.getState()
  const isAdmin = useStaffStatus.getState().status === 'staff'
  const facts = { user, isLoading, isAdmin, isOrganizationAccount: isAccountSignedIn() }
  framePorts.join({ account: { ...facts, logout: () => void logout(), SignInForm, LoginModal } })
}
function followSession(): void {
  useEditorStore.getState().applyExternalAuthChange(getSignedInUser())
  tellFrame()
  void useStaffStatus.getState().refresh()
}

/** Once for the editor's window. Without an account it asks no service, and it never waits for one. */
export async function startAccount(secretsLoaded: Promise<unknown>): Promise<void> {
  useEditorStore.getState().applyExternalAuthChange(getSignedInUser())
  tellFrame()
  await secretsLoaded
  loadAccountSession()
  loadContentSiteSession()
  useEditorStore.getState().setAuthState(getSignedInUser())
  useStaffStatus.subscribe(tellFrame)
  onAccountSessionChange(followSession)
  followSession()
  const backend = isAccountSignedIn() ? await getOrgBackend() : null
  await (backend ? refreshAccountOrg(backend) : refreshContentSiteUser())
}
