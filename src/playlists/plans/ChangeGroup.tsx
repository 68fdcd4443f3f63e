import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'

interface Props {
  title: string
  caption?: string
  /** What changes, and a word more about it. */
  rows: [text: string, detail?: string][]
  isRisky?: boolean
}

/** One kind of change in a comparison; nothing while there is none. */
export const ChangeGroup = ({ title, caption, rows, isRisky = false }: Props) =>
  rows.length > 0 && (
    <Box component="section" aria-label={title}>
      <Typography variant="subtitle1" component="h3" color={isRisky ? 'error' : 'textPrimary'}>
        {title}
      </Typography>
      {caption && (
        <Typography variant="body2" color="textSecondary">
          {caption}
        </Typography>
      )}
      <Box component="ul" sx={{ m: 0, mt: 0.25, pl: 2.5, overflowWrap: 'anywhere' }}>
        {rows.map(([text, detail], index) => (
          <li key={index}>
            {text}
            {detail && (
              <Typography variant="body2" color="textSecondary" sx={{ whiteSpace: 'pre-line' }}>
                {detail}
              </Typography>
            )}
          </li>
        ))}
      </Box>
    </Box>
  )
