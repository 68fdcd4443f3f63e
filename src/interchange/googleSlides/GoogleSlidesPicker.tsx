import { CloudPicker } from '../../projects/cloud/CloudPicker.tsx'
import { landDeck } from '../decks/landDeck.ts'
import { importGoogleSlidesPresentation } from './readPresentation.ts'

const handleImportGoogleSlides = (id: string, name: string): Promise<void> =>
  landDeck('Google Slides', name, (report) => importGoogleSlidesPresentation(id, report))

export const GoogleSlidesPicker = ({ onClose }: { onClose: () => void }) => (
  <CloudPicker
    source="google-drive"
    title="Import Google Slides"
    accepts={({ mimeType }) => mimeType === 'application/vnd.google-apps.presentation'}
    onClose={onClose}
    onSelect={([picked]) => {
      onClose()
      if (picked) void handleImportGoogleSlides(picked.id, picked.name)
    }}
  />
)
