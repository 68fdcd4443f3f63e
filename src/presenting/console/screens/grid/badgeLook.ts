export const badgeLook = {
  display: 'flex',
  alignItems: 'center',
  gap: 0.25,
  px: 0.5,
  fontSize: 11,
  fontWeight: 600,
  lineHeight: '18px',
  bgcolor: 'rgba(0,0,0,0.75)',
  borderRadius: '4px',
  '& svg': { fontSize: 13 },
}
