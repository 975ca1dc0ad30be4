import { normalizePath, type CSSOptions } from 'vite'
import { mustFind } from './mustFind.ts'

// What the kit and the fonts bring along that makes every page slower, and that no page needs.

type StylePlugin = Extract<Extract<CSSOptions['postcss'], object>['plugins'], unknown[]>[number]

const changeStyles = (plugin: StylePlugin) => ({ config: () => ({ css: { postcss: { plugins: [plugin] } } }) })

const isFrom = (file: string) => (rule: { source?: { input: { file?: string } } }) => normalizePath(rule.source?.input.file ?? '').endsWith(file)
const isUtility = isFrom('vuetify/lib/styles/utilities.css')
const isColour = isFrom('vuetify/lib/styles/colors.css')

/**
 * The kit has its small classes once more for each width of a window, and its colours in nine shades, which is most of all
 * styles. Pages have their own rules for that, and the first one would wait until these are read.
 */
export const unusedStyles = mustFind('remove-unused-styles', ['widths', 'shades'], (found) =>
  changeStyles({
    postcssPlugin: 'remove-unused-styles',
    AtRule: {
      media(rule) {
        if (!isUtility(rule) || !rule.params.includes('width')) return
        rule.remove()
        found('widths')
      },
    },
    Rule(rule) {
      if (!isColour(rule) || !/-(lighten|darken|accent)-\d/.test(rule.selector)) return
      rule.remove()
      found('shades')
    },
  }),
)

/**
 * Takes the letters of other scripts out of the family of the Latin ones, into one that is named after it. For each file of a
 * family that is not there yet, browsers look for a stand-in among the system's fonts, once more for each size of text.
 */
export const otherScripts = mustFind('separate-other-scripts', ['other scripts'], (found) =>
  changeStyles({
    postcssPlugin: 'separate-other-scripts',
    AtRule: {
      'font-face'(rule) {
        rule.walkDecls('src', ({ value }) => {
          if (!/-(?!latin-wght)[\w-]+-wght-/.test(value)) return
          rule.walkDecls('font-family', (family) => {
            family.value = family.value.replace(/Variable(?! Others)/, '$& Others')
            if (family.value.includes(' Others')) found('other scripts')
          })
        })
      },
    },
  }),
)

/** Of the two files with the same signs, takes the one that browsers unpack in half the time. */
export const quickSigns = mustFind('take-quick-signs', ['slow file'], (found) =>
  changeStyles({
    postcssPlugin: 'take-quick-signs',
    Declaration: {
      src(declaration) {
        const changed = declaration.value.replace(/url\("[^"]*material-icons\.woff2"\) format\("woff2"\), /, '')
        if (changed === declaration.value) return
        declaration.value = changed
        found('slow file')
      },
    },
  }),
)

/**
 * The kit puts a progress bar into every field and card, which is a good part of their work. Here it is only in those that
 * load something.
 */
export const idleLoaderRemover = mustFind('remove-idle-loaders', ['progress bar'], (found) => ({
  transform: {
    filter: { id: /vuetify\/lib\/composables\/loader\.js$/ },
    handler(code) {
      const changed = code.replace('_createVNode(VProgressLinear,', 'props.active && $&')
      if (changed !== code) found('progress bar')
      return { code: changed, map: null }
    },
  },
}))
