import { create } from 'zustand'
import { backendBase, getValidBearerToken } from '../services/account/index.ts'
import { accountTimeLimit, bearerHeader, readRecord } from '../services/account/jsonAnswers.ts'

type StaffStatus = 'unknown' | 'staff' | 'not-staff'
interface StaffStore {
  /** It decides what is offered; what may be done, the backend decides. */
  status: StaffStatus
  /** The token that it was asked for. */
  key: string | null
  refresh: () => Promise<void>
}

async function askBackend(token: string): Promise<StaffStatus> {
  const request = { headers: bearerHeader(token), signal: accountTimeLimit() }
  const response = await fetch(`${backendBase()}/api/site/staff`, request).catch(() => null)
  if (!response?.ok) return 'unknown'
  return (await readRecord(response))['staff'] === true ? 'staff' : 'not-staff'
}

/** Whether the signed-in person works on the maker's website. */
export const useStaffStatus = create<StaffStore>()((set, get) => ({
  status: 'unknown',
  key: null,
  async refresh() {
    const token = await getValidBearerToken()
    if (token === get().key) return
    set({ status: 'unknown', key: token })
    if (!token) return
    const status = await askBackend(token)
    if (token === get().key) set({ status })
  },
}))
