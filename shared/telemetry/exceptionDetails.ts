/** One line of a stack trace, in the format of Application Insights. */
interface StackFrame {
  sizeInBytes: number
  level: number
  method: string
  assembly: string
  fileName: string
  line: number
}

export interface ExceptionDetails {
  message: string
  typeName: string
  hasFullStack: boolean
  parsedStack?: StackFrame[]
}

/** Maximum length of a text in Application Insights, and of all frames of a stack trace together, in characters. */
export const MAX_LENGTH = 32768
const MAX_NAME_LENGTH = 1024
/** Size that Application Insights adds to the texts of each frame, in characters. */
const FRAME_SIZE = 58

const FRAME = /^(\s+at)?(.*?)(@|\s\(|\s)([^(\n]+):(\d+):(\d+)(\)?)$/

/** Parses a stack trace. If it is too long, frames in the middle are dropped. */
export function parseStack(stack: unknown): StackFrame[] | undefined {
  if (typeof stack !== 'string') return undefined
  const matches = stack
    .split('\n')
    .map((line) => FRAME.exec(line))
    .filter((match) => match !== null)
  const frames = matches.map(([text, , method, , fileName, line], level): StackFrame => {
    const frame = {
      level,
      method: method.trim() || '<no_method>',
      assembly: text.trim(),
      fileName: fileName.trim() || '<no_filename>',
      line: Number(line) || 0,
    }
    const digits = `${frame.level}${frame.line}`.length
    return { sizeInBytes: frame.method.length + frame.fileName.length + frame.assembly.length + FRAME_SIZE + digits, ...frame }
  })
  trimMiddle(frames)
  return frames
}

function trimMiddle(frames: StackFrame[]) {
  let total = 0
  let keptLeft = 0
  for (let left = 0, right = frames.length - 1; left < right; left++, right--) {
    total += frames[left].sizeInBytes + frames[right].sizeInBytes
    if (total > MAX_LENGTH) {
      // The stack trace is cut at the last pair of frames that fitted, like by the official clients of Application Insights.
      frames.splice(keptLeft, frames.length - 2 * keptLeft)
      return
    }
    keptLeft = left
  }
}

export function createExceptionDetails(message = '', name = '', stack?: unknown): ExceptionDetails {
  const parsedStack = parseStack(stack)
  return {
    message: message.slice(0, MAX_LENGTH),
    typeName: name.slice(0, MAX_NAME_LENGTH),
    hasFullStack: !!parsedStack?.length,
    parsedStack,
  }
}

/** Adds the details of an error's cause, or of the causes of an `AggregateError`'s members. */
export function handleException(details: ExceptionDetails[], error: Error & { errors?: unknown }) {
  if (error.cause instanceof Error) {
    const { message, name, stack } = error.cause
    details.push(createExceptionDetails(message, name, stack))
  } else if (Array.isArray(error.errors)) {
    for (const member of error.errors) {
      if (member instanceof Error) handleException(details, member)
    }
  }
}
