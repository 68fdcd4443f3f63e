import type { ControlStatus } from '../../services/collab/controlRecords.ts'

export const editorModeLabels: Record<string, string> = {
  home: 'Home',
  projects: 'Projects',
  design: 'Design',
  document: 'Document',
  control: 'Control mode',
  browse: 'Browse',
  orvane: 'Orvane',
  timeline: 'Edit',
  website: 'Website',
}
export const controlAccessLabels: Record<ControlStatus, string> = {
  none: 'No Control access',
  pending: 'Requesting Control…',
  granted: 'You have Control — host can revoke anytime',
  denied: 'Control request denied',
  revoked: 'Control access revoked',
}
export function shortPeerId(peerId: string): string {
  const last = peerId.slice(peerId.lastIndexOf(':') + 1)
  return last.length > 10 ? `${last.slice(0, 10)}…` : last
}
