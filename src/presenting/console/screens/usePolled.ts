import { useEffect, useEffectEvent, useState } from 'react'

/** What `read` answers, asked again at this interval for as long as it is shown. */
export function usePolled<Value>(read: () => Value, everyMs: number): Value {
  const [value, setValue] = useState(read)
  const look = useEffectEvent(() => setValue(read()))
  useEffect(() => {
    const timer = setInterval(() => look(), everyMs)
    return () => clearInterval(timer)
  }, [everyMs])
  return value
}
