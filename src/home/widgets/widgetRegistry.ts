import { lazy } from 'react'
import { projectStarted } from '../../projects/projectStart.ts'
import { QuickCreateWidget } from './QuickCreateWidget.tsx'
import { RecentProjectsWidget } from './RecentProjectsWidget.tsx'
import { primitiveWidgets } from '../../ui/surface/primitiveWidgets.ts'
import type { WidgetKind } from '../../ui/surface/surface.ts'

/** What asks the network waits until the last project is open. */
const afterStart = (load: () => Promise<WidgetKind['View']>) =>
  lazy(async () => ({ default: await projectStarted().then(load) }))
const LimitField = lazy(async () => ({ default: (await import('./widgetFields.tsx')).LimitField }))

export const widgetRegistry: readonly WidgetKind[] = [
  {
    type: 'quickCreate',
    label: 'Quick Create',
    description: 'Songs, scripture, files and projects',
    View: QuickCreateWidget,
    Fields: lazy(async () => ({ default: (await import('./widgetFields.tsx')).CardFields })),
  },
  {
    type: 'recentProjects',
    label: 'Recent Projects',
    description: 'What was worked on last',
    View: RecentProjectsWidget,
    Fields: LimitField,
  },
  {
    type: 'recentPacks',
    label: 'Recent Packs',
    description: 'The newest ready-made designs',
    View: afterStart(async () => (await import('./RecentPacksWidget.tsx')).RecentPacksWidget),
    Fields: LimitField,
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
  ...primitiveWidgets,
]
