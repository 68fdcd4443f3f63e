import { lazy, type ComponentType } from 'react'
import { projectStarted } from '../../app/index.ts'
import { QuickCreateWidget } from './QuickCreateWidget.tsx'
import { RecentProjectsWidget } from './RecentProjectsWidget.tsx'
import type { WidgetProps } from './widgetParts.tsx'

interface WidgetKind {
  type: string
  label: string
  description: string
  View: ComponentType<WidgetProps>
}
/** What asks the network waits until the last project is open. */
const afterStart = (load: () => Promise<WidgetKind['View']>) =>
  lazy(async () => ({ default: await projectStarted().then(load) }))

export const widgetRegistry: readonly WidgetKind[] = [
  {
    type: 'quickCreate',
    label: 'Quick Create',
    description: 'Songs, scripture, files and projects',
    View: QuickCreateWidget,
  },
  {
    type: 'recentProjects',
    label: 'Recent Projects',
    description: 'What was worked on last',
    View: RecentProjectsWidget,
  },
  {
    type: 'recentPacks',
    label: 'Recent Packs',
    description: 'The newest ready-made designs',
    View: afterStart(async () => (await import('./RecentPacksWidget.tsx')).RecentPacksWidget),
  },
  {
    type: 'upcomingSunday',
    label: 'Upcoming Sunday',
    description: 'The next plans of Planning Center',
    View: afterStart(async () => (await import('./UpcomingSundayWidget.tsx')).UpcomingSundayWidget),
  },
  {
    type: 'calendarWidget',
    label: 'Calendar',
    description: 'Events and scheduled playback',
    View: afterStart(async () => (await import('./CalendarWidget.tsx')).CalendarWidget),
  },
]
export const findWidgetKind = (type: string): WidgetKind | undefined =>
  widgetRegistry.find((kind) => kind.type === type)
export const widgetLabel = (type: string): string => findWidgetKind(type)?.label ?? 'Unknown'
