import type { ProjectFormatSetting } from '../../../model/records.ts'

interface NameContext {
  fileLabel?: string
  slideName: string
  hasMultipleLanguages: boolean
  language: string
}
export type FolderOf = (
  hasMultipleLanguages: boolean,
  hasMultipleFormats: boolean,
  language: string,
  format: ProjectFormatSetting,
) => string
/** How the export writer names what it writes. */
export interface ExportNaming {
  exportFolderPath: FolderOf
  previewFolderPath: FolderOf
  exportFileName(
    projectName: string,
    formatId: string,
    slideNumber: number,
    variant: string,
    extension: string,
    context: NameContext,
  ): string
  previewFileName(
    projectName: string,
    formatId: string,
    slideNumber: number,
    size: string,
    variant: string,
    context: NameContext,
  ): string
  exportNamePrefix(projectName: string): string
  /** Whether the writer makes names of this form: "Easter_Slide1_HD01_retouched.png" is somebody's own. */
  isExportName: (name: string) => boolean
  variants: readonly string[]
  extensions: readonly string[]
  previewSizes: readonly string[]
}
export let naming: ExportNaming | null = null
/** Called by the export writer. Without it nobody can tell what is still wanted, and nothing is deleted. */
export const joinExportNaming = (names: ExportNaming | null): void => void (naming = names)
