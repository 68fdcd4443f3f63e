import { lazy } from 'react'

export { command, isOnCanvas, type Command, type CommandContext } from './commands/command.ts'
export { canRun, findCommand, listCommands, runCommand, type ListedCommand } from './commands/registry.ts'
export { ErrorBoundary } from './errors/ErrorBoundary.tsx'
export { openBugReport, takeReportRequest } from './errors/reportRequest.ts'
export { LoginPage } from './frame/account/LoginPage.tsx'
export { EditorFrame } from './frame/EditorFrame.tsx'
export { FormatShape } from './frame/formats/FormatShape.tsx'
export { fileDialogs } from './frame/files/fileDialogs.ts'
export { filePorts, type FilePorts } from './frame/files/filePorts.ts'
export { askWhereToSave, rememberFolderOf } from '../services/app/saveLocation.ts'
export { messageOf } from './frame/files/saveProgress.ts'
export { editTheme, openLibraryProject, openProjectAt } from './frame/files/openProject.ts'
export { createProjectIn, openNamedProject } from './frame/files/workspaceProjects.ts'
export { writeIntoProject } from './frame/files/writeIntoProject.ts'
export { previewWindowBox } from './frame/preview/frameStatistics.ts'
export { OptionsMenu, type MenuOption } from './frame/projects/OptionsMenu.tsx'
export { ProjectPicture } from './frame/projects/ProjectPicture.tsx'
export { describeContents, describeTime, describeTimeAgo } from './frame/projects/projectTexts.ts'
export { openLibraryFile, openProjectFile } from './frame/files/openProjectFile.ts'
export { CreditsList } from './frame/notes/CreditsList.tsx'
export { commitSlideNotes, SlideNotesEditor } from './frame/notes/SlideNotesEditor.tsx'
export { ToastHost } from './notices/ToastHost.tsx'
export { startWantedServers } from './settings/localServers.ts'
export { openOutputs, openSettings } from './frame/panelRequests.ts'
export { matchesKeys, showKeys } from './keys/chords.ts'
export { isInDialog, isTyping, onKeys } from './keys/keyRouter.ts'
export { framePorts, type Account, type FramePorts } from './ports.ts'
export { projectFolder, type ProjectFolder } from './projectFolder.ts'
export { recordUserAction } from './observability/userActions.ts'
export { prepareWindow } from './startup/prepareWindow.ts'
export { projectStarted, useProjectStart } from './startup/projectStart.ts'
export { readSetupAssistantState } from './setup/setupState.ts'
export { createAppTheme, editorTheme, livePalette, livePaletteLight } from './theme/index.ts'

/** Before the editor is first seen; nobody else loads it. */
export const loadSetupAssistant = () => import('./setup/SetupAssistant.tsx')
/** For visitors of the web edition only: nobody else loads it. */
export const loadMarketingPage = () => import('./marketing/MarketingPage.tsx')
export { findMissingFamilies, promptMissingFonts } from './fonts/missingFonts.ts'
export const loadCreatePresentationFromMedia = async () =>
  (await import('./newPresentation/createPresentationFromMedia.ts')).createPresentationFromMedia
/** Loads when it is first shown: put it in a `Suspense`. */
export const CloudPicker = lazy(async () => ({ default: (await import('./cloud/CloudPicker.tsx')).CloudPicker }))
