import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from './useEditorStore.ts'

export const useAuth = () =>
  useEditorStore(
    useShallow((state) => ({
      user: state.authUser,
      isAuthenticated: state.authIsAuthenticated,
      isLoading: state.authIsLoading,
    })),
  )
