export { ShareDialogHost } from './share/ShareDialogHost.tsx'
export { startAccount } from './startAccount.tsx'

export const loadOrganizationPanel = async () => (await import('./OrganizationPanel.tsx')).OrganizationPanel
