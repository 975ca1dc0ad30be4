import { runJavaTool } from '../world/jars.ts'
import { quote } from './texts.ts'

/** Describes class files as `javap` sees them, in the same format as `describeClass`. */
export async function describeWithJavap(files: string[]): Promise<string[][]> {
  const { stdout } = await runJavaTool('javap', '-J-Dfile.encoding=UTF-8', '-J-Dsun.stdout.encoding=UTF-8', '-v', '-p', '-c', ...files)
  return stdout
    .split(/^Classfile .*\n/m)
    .slice(1)
    .map((part) => new JavapClass(part.split('\n')).describe())
}

interface Member {
  title: string
  flags: number
  constant: string
  code: string[]
  handlers: string[]
  attributes: string[]
}

class JavapClass {
  readonly #constants = new Map<string, { kind: string; content: string }>()
  readonly #bootstrapMethods: string[][] = []
  /** Numbers of the current method's instructions, by their offsets in bytes. */
  #places = new Map<number, number>()

  constructor(readonly lines: string[]) {
    for (const line of lines) {
      const [, index, kind, rest] = /^ *(#\d+) = (\w+)(.*)$/s.exec(line) ?? []
      // In the output of javap, a constant's content starts at a fixed column, and may itself start with spaces.
      if (index) this.#constants.set(index, { kind, content: rest.slice(19 - kind.length) })
      if (line === '{') break
    }
    for (const line of this.#section(lines, 'BootstrapMethods:')) {
      const [, handle] = /^ {2}\d+: (#\d+) /.exec(line) ?? []
      const [, argument] = /^ {6}(#\d+)/.exec(line) ?? []
      if (handle) this.#bootstrapMethods.push([handle])
      else if (argument) this.#bootstrapMethods.at(-1)!.push(argument)
    }
  }

  describe(): string[] {
    const { lines } = this
    const bodyStart = lines.indexOf('{')
    const bodyEnd = lines.lastIndexOf('}')
    const head = lines.slice(0, lines.indexOf('Constant pool:')).join('\n')
    const [, version] = /major version: (\d+)/.exec(head)!
    const [, name] = /this_class: (#\d+)/.exec(head)!
    const [, superClass] = /super_class: (#\d+)/.exec(head)!
    const [, interfaces] = /interfaces: (\d+)/.exec(head)!
    const ownName = this.#text(name)

    const attributes = lines.slice(bodyEnd + 1)
    const own = this.#describeAttributes(attributes, 0)
    const flags = Number(/flags: \((\w+)\)/.exec(head)![1]) | own.flags
    const result = [`class ${ownName} extends ${this.#text(superClass)} with ${interfaces} interfaces`, `version ${version}, flags ${flags}`]
    for (const member of splitMembers(lines.slice(bodyStart + 1, bodyEnd))) {
      const { title, flags, constant, code, handlers, attributes } = this.#describeMember(member, ownName)
      result.push(`${title}, flags ${flags}${constant}`, ...code, ...handlers, ...attributes.sort())
    }
    result.push(...own.attributes.sort())
    for (const [index, { kind }] of this.#constants) {
      if (VALUES.test(kind)) result.push(`${index} ${this.#constant(index)}`)
    }
    return result
  }

  #describeMember([declaration, ...lines]: string[], className: string): Member {
    const [, desc] = /descriptor: (.*)/.exec(lines[0])!
    const [, flags] = /flags: \((\w+)\)/.exec(lines[1])!
    this.#places = new Map()
    const { code, sizes } = this.#describeCode(this.#section(lines, '    Code:'))
    const own = this.#describeAttributes(lines, 4)
    const inCode = this.#describeAttributes(lines, 6)
    return {
      title: desc.startsWith('(') ? `method ${methodName(declaration, className)}${desc}` : `field ${fieldName(declaration)} ${desc}`,
      flags: Number(flags) | own.flags,
      constant: own.constant,
      code,
      handlers: [...inCode.handlers, ...inCode.frames],
      attributes: [...own.attributes, ...inCode.attributes, ...sizes],
    }
  }

  /** Describes the attributes of a class, field or method, whose names are indented by the given number of spaces. */
  #describeAttributes(lines: string[], indent: number) {
    const attributes: string[] = []
    const handlers: string[] = []
    let frames: string[] = []
    let flags = 0
    let constant = ''
    const signatures = new Map<string, string>()
    const heading = new RegExp(`^ {${indent}}([A-Z][A-Za-z ]+):(?: (.*))?$`, 's')
    lines.forEach((line, index) => {
      const [, name, value] = heading.exec(line) ?? []
      if (!name) return
      const content = this.#section(lines.slice(index), line)
      const visibility = name.includes('Visible')
      if (name === 'Deprecated') flags |= 0x20000
      else if (name === 'Synthetic') flags |= 0x41000
      else if (name === 'Signature') attributes.push(`signature ${this.#text(value.split(' ')[0])}`)
      else if (name === 'SourceFile') attributes.push(`source ${value.slice(1, -1)}`)
      else if (name === 'ConstantValue') constant = ` = ${showTypedLiteral(value)}`
      else if (name === 'Exceptions') attributes.push(content[0].trim())
      else if (name === 'AnnotationDefault') attributes.push(this.#describeDefault(content[0]))
      else if (name === 'EnclosingMethod') attributes.push(this.#describeEnclosingMethod(value))
      else if (name === 'InnerClasses') attributes.push(...content.map((entry) => this.#describeInnerClass(entry)))
      else if (name === 'MethodParameters') attributes.push(...content.slice(1).map(describeParameter))
      else if (name === 'LineNumberTable') attributes.push(...content.map((entry) => this.#describeLine(entry)))
      else if (name === 'LocalVariableTypeTable') {
        for (const [start, , slot, , signature] of readTable(content)) signatures.set(`${start} ${slot}`, signature)
      } else if (name === 'Exception table') handlers.push(...readTable(content).map((entry) => this.#describeHandler(entry)))
      else if (name === 'StackMapTable') frames = this.#describeFrames(content)
      else if (/Annotations$/.test(name)) {
        const place = name.includes('Parameter') ? ' at a parameter' : ''
        for (const entry of content) {
          const [, annotation] = /^ *\d+: (#\d+\(.*)$/.exec(entry) ?? []
          if (annotation) attributes.push(`${visibility}: ${this.#describeAnnotation(annotation)}${place}`)
        }
      }
    })
    for (const [start, length, slot, name, desc] of readTable(this.#section(lines, `${' '.repeat(indent)}LocalVariableTable:`))) {
      const end = Number(start) + Number(length)
      const signature = signatures.get(`${start} ${slot}`) ?? ''
      attributes.push(`variable ${slot} ${name} ${desc} ${signature} ${this.#at(start)} to ${this.#at(end)}`)
    }
    return { attributes, handlers, frames, flags, constant }
  }

  #describeCode(lines: string[]): { code: string[]; sizes: string[] } {
    const instructions: { opcode: string; operands: string; targets: string[] }[] = []
    const sizes: string[] = []
    for (const line of lines) {
      if (/^ {6}[A-Z]/.test(line)) break
      const [, offset, opcode, operands] = /^ +(\d+): ([a-z]\w*) *([^/]*)/.exec(line) ?? []
      const [, key, target] = /^ +(-?\d+|default): (\d+)$/.exec(line) ?? []
      const [, stack, locals] = /stack=(\d+), locals=(\d+)/.exec(line) ?? []
      if (stack) sizes.push(`stack ${stack}, locals ${locals}`)
      if (target) instructions.at(-1)!.targets.push(key, target)
      if (!opcode) continue
      this.#places.set(Number(offset), instructions.length)
      instructions.push({ opcode, operands: operands.trim(), targets: [] })
    }
    const code = instructions.map(({ opcode, operands, targets }, place) => {
      return `${place}: ${this.#describeInstruction(opcode, operands, targets)}`
    })
    return { code, sizes }
  }

  #describeInstruction(opcode: string, operands: string, targets: string[]): string {
    const [, general, variable] = /^([ilfda](?:load|store))_(\d)$/.exec(opcode) ?? []
    if (general) return `${general} ${variable}`
    const name = opcode.replace(/^(ldc2?|goto|jsr|ret|iinc|[ilfda](?:load|store))_w$/, '$1').replace('ldc2', 'ldc')
    if (targets.length > 0) return `${name} ${targets.map((target, index) => (index % 2 ? this.#at(target) : target)).join(' ')}`
    if (/^(if|goto|jsr)/.test(name)) return `${name} ${this.#at(operands)}`
    const [first, ...others] = operands.split(/, */)
    if (name === 'ldc') return `ldc ${this.#constant(first)}`
    if (name === 'invokedynamic') return `invokedynamic ${this.#describeDynamicCall(first)}`
    if (name === 'invokeinterface') return `invokeinterface ${this.#member(first)} itf`
    if (/^(get|put|invoke)/.test(name)) {
      return `${name} ${this.#member(first)}${this.#constants.get(first)!.kind === 'InterfaceMethodref' ? ' itf' : ''}`
    }
    return [name, first.startsWith('#') ? this.#text(first) : first, ...others].join(' ').trim()
  }

  #describeDynamicCall(index: string): string {
    const [bootstrap, nameAndType] = this.#constants.get(index)!.content.split(/ +/)[0].split(':')
    const [handle, ...others] = this.#bootstrapMethods[Number(bootstrap.slice(1))]
    return [this.#nameAndType(nameAndType), ...[handle, ...others].map((constant) => this.#constant(constant))].join(' ')
  }

  #describeFrames(lines: string[]): string[] {
    const frames: string[] = []
    let offset = -1
    for (let index = 0; index < lines.length;) {
      const [, type, kind] = /frame_type = (\d+) \/\* (\w+)/.exec(lines[index++])!
      let delta = Number(type) & 63
      const lists = { locals: '', stack: '' }
      for (; index < lines.length && !lines[index].includes('frame_type'); index++) {
        const [, key, value] = /^ +(\w+) = (.*)$/.exec(lines[index])!
        if (key === 'offset_delta') delta = Number(value)
        else lists[key as 'locals' | 'stack'] = this.#describeFrameElements(value)
      }
      offset += delta + 1
      const shown = kind === 'chop' ? `chop ${251 - Number(type)}` : kind.replace(/^same.*/, 'same').replace('full_frame', 'full')
      frames.push(`frame at ${this.#places.get(offset)}: ${shown} [${lists.locals}] [${lists.stack}]`)
    }
    return frames
  }

  #describeFrameElements(list: string): string {
    const elements = list.slice(1, -1).trim().split(', ')
    return elements.map((element) => this.#frameElement(element)).join()
  }

  #frameElement(element: string): string {
    const simple = ['top', 'int', 'float', 'double', 'long', 'null', 'this'].indexOf(element)
    if (simple >= 0) return `${simple}`
    if (element.startsWith('uninitialized')) return `uninitialized ${this.#at(element.split(' ')[1])}`
    return element.replace(/^class /, '').replaceAll('"', '')
  }

  #describeHandler([from, to, target, ...type]: string[]): string {
    return `catch ${type.at(-1)!.replaceAll('"', '')} ${this.#at(from)} to ${this.#at(to)}: ${this.#at(target)}`
  }

  #describeLine(entry: string): string {
    const [, line, offset] = /line (\d+): (\d+)/.exec(entry)!
    return `line ${line} at ${this.#places.get(Number(offset))}`
  }

  #describeDefault(entry: string): string {
    return `default ${this.#value(new Cursor(entry.split('default_value: ')[1]))}`
  }

  #describeEnclosingMethod(value: string): string {
    const [owner, method] = value.split(/ +/)[0].split('.')
    return `inside ${this.#text(owner)}.${method === '#0' ? '' : this.#nameAndType(method)}`
  }

  #describeInnerClass(entry: string): string {
    const [, inner = '', name, outer = ''] = /(?:(#\d+)= ?)?(#\d+)(?: of (#\d+))?;/.exec(entry)!
    return `inner class ${this.#text(inner)} = ${this.#text(name)} of ${this.#text(outer)}`
  }

  #describeAnnotation(source: string): string {
    const cursor = new Cursor(source)
    const annotation = this.#annotation(cursor)
    const [, target] = /^: (.*)$/.exec(cursor.rest) ?? []
    return target ? `${annotation} at ${this.#describeTarget(target)}` : annotation
  }

  #describeTarget(target: string): string {
    const [, sort, details, path = ''] = /^(\w+)(.*?)(?:, location=\[(.*)\])?$/.exec(target)!
    const numbers = details
      .replace(/start_pc=(\d+), length=(\d+)/g, (_, start, length) => `=${this.#place(start)} =${this.#place(+start + +length)}`)
      .replace(/offset=(\d+)/, (_, offset) => `=${this.#place(offset)}`)
      .match(/(?<==)\d+/g)
    return `${sort} ${numbers ?? ''} [${path.replaceAll(', ', ',')}]`
  }

  /** Parses an annotation in the output of javap, such as `#125(#131=I#144)`. */
  #annotation(cursor: Cursor): string {
    const type = this.#text(cursor.take(/#\d+/))
    cursor.take(/\(/)
    const values: string[] = []
    while (!cursor.skip(')')) {
      const name = this.#text(cursor.take(/#\d+/))
      cursor.take(/=/)
      values.push(`${name}=${this.#value(cursor)}`)
      cursor.skip(',')
    }
    return `${type}(${values})`
  }

  #value(cursor: Cursor): string {
    const tag = cursor.take(/./)
    if (tag === '@') return this.#annotation(cursor)
    if (tag === '[') {
      const values: string[] = []
      while (!cursor.skip(']')) {
        values.push(this.#value(cursor))
        cursor.skip(',')
      }
      return `[${values}]`
    }
    const index = cursor.take(/#\d+/)
    if (tag === 'e') return `${this.#text(index)}.${this.#text(cursor.take(/\.#\d+/).slice(1))}`
    if (tag === 's') return quote(this.#text(index))
    if (tag === 'c') return `class ${this.#text(index).replace(/^L(.*);$/, '$1')}`
    const constant = this.#constant(index)
    if (tag === 'Z') return `${constant !== '0'}`
    return tag === 'C' ? quote(String.fromCharCode(Number(constant))) : constant
  }

  #constant(index: string): string {
    const { kind, content } = this.#constants.get(index)!
    if (kind === 'Dynamic') return 'computed'
    if (kind === 'Class') return `class ${this.#text(index)}`
    if (kind === 'MethodType') return `type ${this.#text(index)}`
    if (kind === 'String') return quote(this.#text(index))
    if (kind !== 'MethodHandle') return showLiteral(kind.toLowerCase(), content)
    const [, reference, member] = /^(\d+):(#\d+)/.exec(content)!
    const isInterface = this.#constants.get(member)!.kind === 'InterfaceMethodref'
    return `handle ${this.#member(member)} (${reference}${isInterface ? ' itf' : ''})`
  }

  #member(index: string): string {
    const [owner, nameAndType] = this.#constants.get(index)!.content.split(/ +/)[0].split('.')
    return `${this.#text(owner)}.${this.#nameAndType(nameAndType)}`
  }

  #nameAndType(index: string): string {
    const [name, type] = this.#constants.get(index)!.content.split(/ +/)[0].split(':')
    return `${this.#text(name)}${this.#text(type)}`
  }

  /** Returns the text of a constant in the class file, or of the constant to which it refers. */
  #text(index: string): string {
    if (index === '' || index === '#0') return ''
    const { kind, content } = this.#constants.get(index)!
    return kind === 'Utf8' ? unescape(content) : this.#text(content.split(' ')[0])
  }

  #at(offset: string | number): string {
    return `@${this.#place(offset)}`
  }

  /** Returns the number of the instruction at an offset in the method's code. For the end of the code, the number of all instructions. */
  #place(offset: string | number): number {
    return this.#places.get(Number(offset)) ?? this.#places.size
  }

  /** Returns the lines of javap's output below a title that are indented further than the title. */
  #section(lines: string[], title: string): string[] {
    const start = lines.indexOf(title) + 1
    if (start === 0) return []
    const indent = title.search(/\S/)
    let end = start
    while (end < lines.length && lines[end].search(/\S/) > indent) end++
    return lines.slice(start, end)
  }
}

/** Kinds of constants in a class file that are values, unlike references to methods or fields. */
const VALUES = /^(Integer|Float|Long|Double|Class|String|MethodHandle|MethodType|Dynamic)$/

class Cursor {
  constructor(public rest: string) {}

  take(pattern: RegExp): string {
    const [match] = new RegExp(`^(?:${pattern.source})`).exec(this.rest)!
    this.rest = this.rest.slice(match.length)
    return match
  }

  skip(text: string): boolean {
    if (!this.rest.startsWith(text)) return false
    this.rest = this.rest.slice(text.length)
    return true
  }
}

/** Splits the output of javap at empty lines, which separate fields and methods. */
function splitMembers(lines: string[]): string[][] {
  const members: string[][] = []
  for (const line of lines) {
    if (/^ {2}\S/.test(line)) members.push([line])
    else if (line) members.at(-1)!.push(line)
  }
  return members
}

function fieldName(declaration: string): string {
  return /(\S+);$/.exec(declaration)![1]
}

function methodName(declaration: string, className: string): string {
  if (declaration.trim() === 'static {};') return '<clinit>'
  const [, name] = /([^\s(]+)\(/.exec(declaration)!
  return name === className.replaceAll('/', '.') ? '<init>' : name
}

function describeParameter(entry: string): string {
  return `parameter ${/^ {6}(<no name>|\S+)/.exec(entry)![1]}`
}

/** Splits the rows of a table in the output of javap into cells, without the header. */
function readTable(lines: string[]): string[][] {
  return lines.slice(1).map((line) => line.trim().split(/ +/))
}

/** Shows a Java literal with its type in front, such as `int 5`. */
function showTypedLiteral(text: string): string {
  const [, kind, literal] = /^(\S+) ?(.*)$/s.exec(text)!
  return showLiteral(kind, literal)
}

function showLiteral(kind: string, literal: string): string {
  if (kind === 'String') return quote(unescape(literal))
  if (kind === 'long') return `${BigInt(literal.slice(0, -1))}n`
  const value = kind === 'float' ? Math.fround(Number(literal.slice(0, -1))) : Number(literal.replace(/d$/, ''))
  return Object.is(value, -0) ? '-0' : `${value}`
}

const ESCAPES: Record<string, string> = { t: '\t', n: '\n', r: '\r', b: '\b', f: '\f' }

function unescape(text: string): string {
  return text.replace(/\\(?:u([0-9a-f]{4})|(.))/g, (_, code, letter) => {
    return code ? String.fromCharCode(parseInt(code, 16)) : (ESCAPES[letter] ?? letter)
  })
}
