import { pickFolder } from '../../services/app/pickFolder.ts'

/** Null when cancelled. */
export const pickWorkspaceFolder = (from: string): Promise<string | null> =>
  pickFolder({ title: 'Choose the workspace folder', from })
