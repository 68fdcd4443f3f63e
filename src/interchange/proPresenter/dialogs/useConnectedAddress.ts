import { useShallow } from 'zustand/react/shallow'
import { connectedProPresenter } from '../../../hooks/editorStore/presentationSystemsSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'

export const useConnectedAddress = () => useEditorStore(useShallow(connectedProPresenter))
