import type { ComponentType } from 'react'
import { joined } from '../../ui/requests/joined.ts'

export interface ProPresenterLink {
  uuid: string
  path: string
  name?: string
}
interface DialogProps {
  onClose: () => void
}

/** What the file commands want from other areas. Null: it isn't there, and nothing offers the command. */
export interface FilePorts {
  saveToProPresenter: ((link: ProPresenterLink) => Promise<{ ok: boolean; message: string }>) | null
  NewProjectDialog: ComponentType<
    DialogProps & { open: boolean; isCreating: boolean; onCreateProject: (name: string, folder?: string) => void }
  > | null
  OpenProjectDialog: ComponentType<DialogProps> | null
  ImportProjectDialog: ComponentType<
    DialogProps & { isOpen: boolean; filePath: string; onImported: (projectPath: string) => void }
  > | null
}

export const filePorts = joined<FilePorts>({
  saveToProPresenter: null,
  NewProjectDialog: null,
  OpenProjectDialog: null,
  ImportProjectDialog: null,
})
