import { create } from 'zustand'

export const useImportRequest = create(() => ({ isOpen: false }))
