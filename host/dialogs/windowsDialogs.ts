import { basename, dirname } from 'node:path'
import type { FileFilter } from '#shared/windows/fileDialogs'
import { NO_LIMIT, runPowerShell } from '../system/runProgram.ts'
import type { SystemDialogs } from './SystemDialogs.ts'

/** Creates an invisible owner above all other windows. Without an owner, the dialog could open behind the launcher. */
const PREAMBLE = `
Add-Type -AssemblyName System.Windows.Forms
[Windows.Forms.Application]::EnableVisualStyles()
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false }`

const FILE = `${PREAMBLE}
$dialog = New-Object "Windows.Forms.$($env:TARQ_KIND)FileDialog" -Property @{
  Title = $env:TARQ_TITLE; InitialDirectory = $env:TARQ_FOLDER; FileName = $env:TARQ_FILE; Filter = $env:TARQ_FILTER
}
if ($env:TARQ_MULTIPLE) { $dialog.Multiselect = $true }
if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileNames }`

const FOLDER = `${PREAMBLE}
$dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{ Description = $env:TARQ_TITLE; SelectedPath = $env:TARQ_FOLDER }
if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.SelectedPath }`

const QUESTION = `${PREAMBLE}
$form = New-Object Windows.Forms.Form -Property @{
  Text = $env:TARQ_TITLE; TopMost = $true; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'; Padding = 16
  FormBorderStyle = 'FixedDialog'; StartPosition = 'CenterScreen'; MinimizeBox = $false; MaximizeBox = $false
}
$rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{ FlowDirection = 'TopDown'; AutoSize = $true; WrapContents = $false }
$text = New-Object Windows.Forms.Label -Property @{ Text = $env:TARQ_MESSAGE; AutoSize = $true; MaximumSize = '480, 0'; UseMnemonic = $false }
$agree = New-Object Windows.Forms.Button -Property @{ Text = $env:TARQ_AGREE; AutoSize = $true; DialogResult = 'Yes' }
$refuse = New-Object Windows.Forms.Button -Property @{ Text = $env:TARQ_REFUSE; AutoSize = $true; DialogResult = 'No' }
$buttons = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
$buttons.Controls.AddRange(@($agree, $refuse))
$rows.Controls.AddRange(@($text, $buttons))
$form.Controls.Add($rows)
$form.CancelButton = $refuse
"$($form.ShowDialog($owner))"`

export const windowsDialogs: SystemDialogs = {
  async open({ title, message, defaultPath = '', filters = [], properties = [] }) {
    const values = {
      TARQ_KIND: 'Open',
      TARQ_TITLE: title ?? message ?? '',
      TARQ_FOLDER: defaultPath,
      TARQ_FILTER: toFilter(filters),
      TARQ_MULTIPLE: properties.includes('multiSelections') ? '1' : '',
    }
    const { output } = await runPowerShell(properties.includes('openDirectory') ? FOLDER : FILE, values, NO_LIMIT)
    return output.split(/\r?\n/).filter((line) => line)
  },
  async save({ title, message, defaultPath = '', filters = [] }) {
    const values = {
      TARQ_KIND: 'Save',
      TARQ_TITLE: title ?? message ?? '',
      TARQ_FOLDER: defaultPath && dirname(defaultPath),
      TARQ_FILE: basename(defaultPath),
      TARQ_FILTER: toFilter(filters),
    }
    const { output } = await runPowerShell(FILE, values, NO_LIMIT)
    return output || undefined
  },
  async ask({ title, message, buttons: [refuse, agree] }) {
    const values = { TARQ_TITLE: title, TARQ_MESSAGE: message, TARQ_AGREE: agree, TARQ_REFUSE: refuse }
    const { output } = await runPowerShell(QUESTION, values, NO_LIMIT)
    return output === 'Yes'
  },
}

function toFilter(filters: FileFilter[]): string {
  return filters.map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`).join('|')
}
