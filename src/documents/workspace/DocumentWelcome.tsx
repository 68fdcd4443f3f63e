import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { openDocumentFile } from '../../hooks/documents/openDocuments.ts'
import { listDriveLinkedDocuments } from '../drive/driveCopies.ts'
import { DriveCopiesBanner } from '../drive/DriveCopiesReview.tsx'
import { LinkedDocumentsList } from '../drive/LinkedDocumentsList.tsx'
import { DocumentList, DocumentRow } from './DocumentRows.tsx'
import { useStoredDocuments, type StoredDocument } from './useStoredDocuments.ts'
import { waysToStart } from './waysToStart.ts'

const WelcomeChoiceCard = ({ label, subtitle, Icon, act }: (typeof waysToStart)[number]) => (
  <ButtonBase
    aria-label={label}
    onClick={act}
    sx={{
      flexDirection: 'column',
      gap: 0.5,
      // Lower in a low window, so that the documents to go on with are seen too.
      height: 'clamp(110px, 22vh, 220px)',
      borderRadius: 2,
      bgcolor: 'var(--bg-paper)',
      border: '1px solid var(--border-default)',
      '&:hover, &:focus-visible': { borderColor: 'primary.main', bgcolor: 'var(--bg-elevated)' },
    }}
  >
    <Icon color="primary" sx={{ fontSize: 36, mb: 0.5 }} />
    <Typography variant="subtitle1">{label}</Typography>
    <Typography variant="body2" sx={{ color: 'text.secondary' }}>
      {subtitle}
    </Typography>
  </ButtonBase>
)

const timeOf = ({ file, document }: StoredDocument) => document?.updatedAt ?? (file.updatedAt || file.createdAt)
const ContinueDocumentList = ({ documentFiles }: { documentFiles: readonly StoredDocument[] }) =>
  documentFiles.length > 0 && (
    <DocumentList title="Continue a document">
      {documentFiles
        .toSorted((a, b) => timeOf(b) - timeOf(a))
        .map((one) => (
          <DocumentRow
            key={one.file.id}
            name={one.file.name}
            time={timeOf(one)}
            onOpen={() => openDocumentFile(one.file.id)}
          />
        ))}
    </DocumentList>
  )

export function DocumentWelcome() {
  const { stored, reload } = useStoredDocuments()
  return (
    <Box sx={{ flex: 1, display: 'grid', overflowY: 'auto' }}>
      <Box sx={{ display: 'grid', gridTemplateColumns: '536px', gap: 2, m: 'auto', py: 3 }}>
        <Typography variant="h5" component="h1" sx={{ textAlign: 'center' }}>
          What would you like to work on?
        </Typography>
        <Box sx={{ display: 'grid', gridTemplateColumns: '260px 260px', gap: 2 }}>
          {waysToStart.map((way) => (
            <WelcomeChoiceCard key={way.label} {...way} />
          ))}
        </Box>
        <ContinueDocumentList documentFiles={stored} />
        <LinkedDocumentsList />
        <DriveCopiesBanner candidates={listDriveLinkedDocuments(stored)} onChanged={reload} />
      </Box>
    </Box>
  )
}
