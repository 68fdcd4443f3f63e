export interface MenuItem {
  /** The action that the entry sends; the command of the same id carries it out. */
  id: string
  label: string
  /** In place of the label while a session is being recorded. */
  labelWhileRecording?: string
  /** "Mod" is the Command key on a Mac and the Control key elsewhere. */
  keys?: string
  /** Shown to administrators only. */
  isAdminOnly?: boolean
}
export interface SubMenu {
  label: string
  entries: readonly MenuEntry[]
}
export type MenuEntry = MenuItem | SubMenu | '—'
export interface Menu extends SubMenu {
  id: 'file' | 'edit' | 'view' | 'theme' | 'outputs' | 'window' | 'help'
}

const item = (label: string, id: string, keys?: string): MenuItem => ({ id, label, ...(keys && { keys }) })

const newEntries: MenuEntry[] = [
  {
    label: 'Playlist',
    entries: [
      item('Hesk Playlist...', 'new-playlist:hesk'),
      item('ProPresenter Playlist...', 'new-playlist:propresenter'),
      item('Import from Planning Center...', 'new-playlist:pco'),
    ],
  },
  item('Project', 'new-project', 'Mod+Alt+P'),
  item('Theme...', 'new-theme'),
  { ...item('Site Components...', 'site-components'), isAdminOnly: true },
  '—',
  item('Design', 'new-file:design'),
  item('Document', 'new-file:document'),
  item('Presentation', 'new-file:presentation'),
  item('Print', 'new-file:print'),
  item('Social', 'new-file:social'),
  item('Video', 'new-file:video'),
  '—',
  item('Page', 'new-page'),
]
const importEntries: MenuEntry[] = [
  item('Manifest JSON...', 'import-manifest'),
  item('PowerPoint...', 'import-powerpoint'),
  item('Google Slides...', 'import-google-slides'),
  item('ProPresenter...', 'import-propresenter'),
  item('Photoshop Design...', 'import-psd'),
  item('Import Package...', 'import-package'),
]
const exportEntries: MenuEntry[] = [
  item('Quick Export Image...', 'quick-export-image', 'Mod+E'),
  '—',
  item('Export PDF...', 'export-pdf', 'Mod+P'),
  item('Export Images...', 'export-images'),
  item('Export Video...', 'export-video'),
  item('Export to ProPresenter...', 'export-propresenter'),
  '—',
  item('Export...', 'export', 'Mod+Shift+E'),
  '—',
  item('Generate All Exports', 'generate-exports'),
]

const shareEntries: MenuEntry[] = [
  item('Share...', 'share'),
  item('Share as File...', 'share-standalone-hesk'),
  item('Share Takeaway...', 'share-takeaway'),
  '—',
  item('Submit to Vantry...', 'submit'),
  item('Publish Video Pack...', 'publish-video-pack'),
]
/** No command has such an id: it only marks where those stand that name it as their `menuAfter`. */
const place = (id: string): MenuItem => item('', id)

const file: MenuEntry[] = [
  item('New File...', 'new-file', 'Mod+N'),
  { label: 'New', entries: newEntries },
  item('Open File...', 'open-file', 'Mod+O'),
  item('Open Folder...', 'open-folder', 'Mod+Shift+F'),
  item('Import Project...', 'import-project'),
  item('Recent Projects...', 'open-project-browser'),
  item('Close Project', 'close-project', 'Mod+Shift+W'),
  '—',
  item('Save', 'save', 'Mod+S'),
  item('Save As...', 'save-as', 'Mod+Shift+S'),
  item('Version History...', 'version-history'),
  item('Export Package...', 'export-package'),
  '—',
  { label: 'Import...', entries: importEntries },
  { label: 'Export...', entries: exportEntries },
  { label: 'Share and Publish', entries: shareEntries },
  {
    label: 'ProPresenter Library',
    entries: [
      item('Save to ProPresenter Library...', 'save-to-propresenter-library'),
      item('Browse ProPresenter Library...', 'browse-propresenter-library'),
    ],
  },
  {
    label: 'Google Drive',
    entries: [
      item('Save to Google Drive...', 'save-to-google-drive'),
      item('Update from Google Docs', 'update-from-google-docs'),
    ],
  },
  '—',
  item('Settings...', 'settings', 'Mod+,'),
  '—',
  item('Quit', 'quit', 'Mod+Q'),
]

/** The program's menu bar, in order. An entry whose command isn't there is not shown. */
export const appMenu: readonly Menu[] = [
  { id: 'file', label: 'File', entries: file },
  {
    id: 'edit',
    label: 'Edit',
    entries: [
      item('Undo', 'undo', 'Mod+Z'),
      item('Redo', 'redo', 'Mod+Shift+Z'),
      '—',
      item('Cut', 'cut', 'Mod+X'),
      item('Copy', 'copy', 'Mod+C'),
      item('Copy Merged', 'copy-merged', 'Mod+Shift+C'),
      item('Paste', 'paste', 'Mod+V'),
      item('Delete', 'delete', 'Delete'),
      '—',
      item('Select All', 'select-all', 'Mod+A'),
      '—',
      place('edit:layers'),
      { label: 'Arrange', entries: [place('edit:arrange')] },
      { label: 'Style', entries: [place('edit:style')] },
      { label: 'Picture', entries: [place('edit:picture')] },
      { label: 'Convert', entries: [place('edit:convert')] },
      '—',
      place('edit:find'),
    ],
  },
  {
    id: 'view',
    label: 'View',
    entries: [
      item('Fit to Screen', 'fit-to-screen', 'Mod+0'),
      '—',
      item('Edit Layout', 'control-edit-layout', 'Mod+Shift+L'),
      item('Buttons', 'control-toggle-buttons'),
      item('Forms', 'open-forms'),
      '—',
      item('Actual Size', 'actual-size'),
      item('Zoom In', 'zoom-in', 'Mod+='),
      item('Zoom Out', 'zoom-out', 'Mod+-'),
      '—',
      item('Toggle Full Screen', 'full-screen', 'F11'),
      item('Reload', 'reload', 'Mod+R'),
    ],
  },
  {
    id: 'theme',
    label: 'Theme',
    entries: [
      item('New Theme...', 'theme:new'),
      item('Edit Current Theme...', 'theme:edit-current'),
      item('Switch Theme...', 'theme:switch'),
      '—',
      item('Save Current Design as Theme...', 'theme:save-as'),
      '—',
      item('Manage Themes...', 'theme:manage'),
    ],
  },
  {
    id: 'outputs',
    label: 'Outputs',
    entries: [
      item('Open Outputs…', 'outputs:open', 'Mod+Shift+O'),
      '—',
      item('Close All Output Windows', 'outputs:close-all', 'Mod+Shift+Escape'),
    ],
  },
  {
    id: 'window',
    label: 'Window',
    entries: [
      item('Toggle Sidebar', 'toggle-right-panel'),
      item('Edit Home Screen', 'home:edit-layout'),
      item('Live Preview', 'open-live-preview'),
    ],
  },
  {
    id: 'help',
    label: 'Help',
    entries: [
      item('Hesk Editor Website', 'website'),
      item('Developer Docs', 'developer-docs'),
      '—',
      item('Setup Assistant…', 'setup-assistant'),
      item('Report a Bug…', 'report-bug'),
      { ...item('Record Session', 'recording-toggle', 'Mod+Shift+R'), labelWhileRecording: 'Stop Recording' },
      item('Add Recording Marker', 'recording-marker', 'Mod+Shift+M'),
      '—',
      item('About Hesk Editor', 'about'),
    ],
  },
]

export function listMenuItems(entries: readonly MenuEntry[]): MenuItem[] {
  return entries.flatMap((entry) => (entry === '—' ? [] : 'entries' in entry ? listMenuItems(entry.entries) : [entry]))
}
