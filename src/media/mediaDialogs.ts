import { create } from 'zustand'

type Name = 'contents' | 'cleanup'

/** The cleanup can lie over the contents. */
export const useMediaDialogs = create<Record<Name, boolean>>(() => ({ contents: false, cleanup: false }))
export const mediaDialogs = {
  open: (name: Name): void => useMediaDialogs.setState({ [name]: true }),
  close: (name: Name): void => useMediaDialogs.setState({ [name]: false }),
}
