export { startAccount } from './startAccount.tsx'

export const loadOrganizationPanel = async () => (await import('./OrganizationPanel.tsx')).OrganizationPanel
