import type { AccountUser } from '../../services/account/accountSession.ts'
import type { SliceCreator } from './state.ts'

/** Who is signed in, as screens show it. The sessions themselves are in `services/account`. */
export interface AuthSlice {
  authUser: AccountUser | null
  authIsAuthenticated: boolean
  /** Until the stored sessions are read. */
  authIsLoading: boolean
  setAuthState(user: AccountUser | null): void
  /** Leaves `authIsLoading` alone. */
  applyExternalAuthChange(user: AccountUser | null): void
}

export const createAuthSlice: SliceCreator<AuthSlice> = (set) => ({
  authUser: null,
  authIsAuthenticated: false,
  authIsLoading: true,
  setAuthState: (authUser) => set({ authUser, authIsAuthenticated: authUser !== null, authIsLoading: false }),
  applyExternalAuthChange: (authUser) => set({ authUser, authIsAuthenticated: authUser !== null }),
})
