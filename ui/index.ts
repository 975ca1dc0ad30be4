/**
 * Builds its content from plain DOM elements and reaches the rest of the program through two
 * objects on window. The folder question, if the address asks for it, has to be finished before
 * the settings are requested, so both steps are awaited in turn. The empty export makes this a
 * module, which await at the top level needs.
 */
export {}

// The plain first page: asks for the game data folder at the first start, then shows the settings live.
const { serviceChannels, bootstrap } = window as any
const page = document.getElementById('page')!

function element(tag: string, text = '', attributes: Record<string, string> = {}) {
  const result = document.createElement(tag)
  result.textContent = text
  for (const [name, value] of Object.entries(attributes)) result.setAttribute(name, value)
  return result
}

async function askForGameFolder() {
  const { defaultPath } = await bootstrap.preset()
  const input = element('input', '', { value: defaultPath, size: '50', 'aria-label': 'Game data folder' }) as HTMLInputElement
  const button = element('button', 'Start')
  page.replaceChildren(element('h1', 'Where should the games live?'), input, button)
  // Waits for the click before the input is read, so the folder is the one that the user has typed
  // by then.
  await new Promise((resolve) => button.addEventListener('click', resolve, { once: true }))
  await bootstrap.bootstrap(input.value)
}

async function showSettings() {
  const base = serviceChannels.open('BaseService')
  const [environment, settings] = await Promise.all([base.call('getEnvironment'), base.call('getSettings')])
  const locale = element('dd', settings.locale, { id: 'locale' })
  const input = element('input', '', { 'aria-label': 'New language' }) as HTMLInputElement
  const button = element('button', 'Change language')
  button.addEventListener('click', () => settings.localeSet(input.value))
  // The click only requests a change. The shown language follows the localeSet event instead.
  settings.subscribe('localeSet', (value: string) => (locale.textContent = value))

  const list = element('dl')
  list.append(element('dt', 'Version'), element('dd', environment.version), element('dt', 'Language'), locale)
  page.replaceChildren(element('h1', 'The launcher is running'), list, input, button)
}

if (new URLSearchParams(location.search).get('bootstrap') === 'true') await askForGameFolder()
await showSettings()
