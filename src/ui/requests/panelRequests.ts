/** Which output to bring into view. */
export type OutputFocus = { renderSourceId: string } | { destinationId: string }

const names = {
  settings: 'open-settings',
  outputs: 'open-outputs',
  about: 'open-about',
  setup: 'open-setup-assistant',
  brandKit: 'open-brand-kit',
  assets: 'orvane:open-assets',
}
const raise = (name: string, detail?: object) => void window.dispatchEvent(new CustomEvent(name, { detail }))

/** Any screen can ask for these; the frame holds them. */
export const openSettings = (section?: string): void => raise(names.settings, section ? { section } : undefined)
/** Another name of `openSettings`. */
export const openSettingsSection = ({ section }: { section: string }): void => openSettings(section)
export const openOutputsPanel = (focus?: OutputFocus): void => raise(names.outputs, focus)
/** At one of its steps, else at what is still to do. */
export const openSetupAssistant = (section?: string): void => raise(names.setup, section ? { section } : undefined)
/** The wizard, for the open project. */
export const openBrandKit = (): void => raise(names.brandKit)
export const openAbout = (): void => raise(names.about)

export function onPanelRequest(
  panel: keyof typeof names,
  open: (detail: { section?: string } & Partial<Record<'renderSourceId' | 'destinationId', string>>) => void,
): () => void {
  const listener = (event: Event) => open((event as CustomEvent<object | null>).detail ?? {})
  window.addEventListener(names[panel], listener)
  return () => window.removeEventListener(names[panel], listener)
}
