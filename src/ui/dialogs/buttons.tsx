import Button, { type ButtonProps } from '@mui/material/Button'

type Props = Omit<ButtonProps, 'variant' | 'color'>

/** What a dialog is for: one in each, last in its row. `isDestructive` when it deletes or throws away. */
export const MainButton = ({ isDestructive, ...props }: Props & { isDestructive?: boolean }) => (
  <Button variant="contained" disableElevation color={isDestructive ? 'error' : 'primary'} {...props} />
)

/** Every other button of a dialog's row. */
export const QuietButton = (props: Props) => <Button color="inherit" {...props} />
