import Box from '@mui/material/Box'
import { useState } from 'react'
import type { LayoutNode } from '../../hooks/home/layoutTree.ts'
import { EditorShell, shellZone } from '../../ui/surface/EditorShell.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { FeaturedPane } from './FeaturedPane.tsx'
import { LiveEventPane } from './LiveEventPane.tsx'
import { MenuFooterPane } from './MenuFooterPane.tsx'
import { PackDetailsPane } from './PackDetailsPane.tsx'
import { PagesPane } from './PagesPane.tsx'
import { WhenLoaded } from './paneParts.tsx'
import { RowEditor } from './RowEditor.tsx'
import { SectionsPane } from './SectionsPane.tsx'
import { WebsiteTopBar } from './WebsiteTopBar.tsx'

const tabs = segmentsOf({
  rows: 'Row editor',
  packs: 'Pack details',
  live: 'Live event',
  pages: 'Pages',
  menu: 'Menu & footer',
})
const contents = {
  rows: <WhenLoaded Pane={RowEditor} isQuiet />,
  packs: <WhenLoaded Pane={PackDetailsPane} />,
  live: <LiveEventPane />,
  pages: <WhenLoaded Pane={PagesPane} isQuiet />,
  menu: <WhenLoaded Pane={MenuFooterPane} isQuiet />,
}

function WebsiteStage() {
  const [tab, setTab] = useState<keyof typeof contents>('rows')
  return (
    <Box sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
      <Box sx={{ px: 2, pt: 2, maxWidth: 640 }}>
        <SegmentedControl label="What to edit" size="medium" value={tab} options={tabs} onChange={setTab} />
      </Box>
      <Box sx={{ flex: 1, minHeight: 0 }}>{contents[tab]}</Box>
    </Box>
  )
}

const panes = [
  { type: 'websiteFeatured', label: 'Billboard', View: () => <WhenLoaded Pane={FeaturedPane} /> },
  { type: 'websiteSections', label: 'Sections and rows', View: () => <WhenLoaded Pane={SectionsPane} isQuiet /> },
  { type: 'websiteStage', label: 'Stage', View: WebsiteStage },
].map((pane) => ({ ...pane, description: pane.label }))

const layout: LayoutNode = {
  type: 'split',
  direction: 'horizontal',
  ratio: 0.36,
  children: [
    {
      type: 'split',
      direction: 'vertical',
      ratio: 0.3,
      children: [shellZone('rail', 'websiteFeatured'), shellZone('dock', 'websiteSections')],
    },
    shellZone('stage', 'websiteStage'),
  ],
}

export const WebsiteScreen = () => <EditorShell mode="website" TopBar={WebsiteTopBar} layout={layout} panes={panes} />
