export const startShowControl = async () => (await import('./joinShowControl.ts')).joinShowControl()
export const loadPresentScreen = async () => (await import('./pages/PresentScreen.tsx')).loadPresentScreen()
export const loadButtonRow = async () => (await import('./buttons/ButtonRow.tsx')).ButtonRow
export const loadDesignReturnBar = async () => (await import('./buttons/DesignReturnBar.tsx')).DesignReturnBar
export const loadModuleHostSettingsPanel = async () =>
  (await import('./modules/ModuleHostSettingsPanel.tsx')).ModuleHostSettingsPanel
export const loadButtonActions = () => import('./buttons/buttonActions.ts')
