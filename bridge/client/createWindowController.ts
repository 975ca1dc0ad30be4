import type { WindowController } from '#shared/bridge/globals'
import { Emitter } from '#shared/util/Emitter'
import { WindowOperation } from '#shared/windows/WindowOperation'
import type { Connection } from '../connection.ts'
import { createListenable } from './createListenable.ts'

export function createWindowController({ platform, invoke, on, getPathForFile }: Connection): WindowController {
  const emitter = new Emitter()
  on('maximize', (isMaximized: boolean) => emitter.emit('maximize', isMaximized))
  on('minimize', (isMaximized: boolean) => emitter.emit('minimize', isMaximized))

  const control = (operation: WindowOperation) => () => invoke('control', operation)
  return createListenable(emitter, {
    platform,
    minimize: control(WindowOperation.Minimize),
    maximize: () => void invoke('control', WindowOperation.Maximize),
    hide: control(WindowOperation.Hide),
    show: control(WindowOperation.Show),
    close: control(WindowOperation.Close),
    closeUnseen: () => invoke('close-unseen'),
    focus: () => void invoke('focus'),
    flashFrame: () => void invoke('flash-frame'),
    writeClipboard: (text: string) => invoke('write-clipboard', text),
    queryAudioPermission: () => invoke('query-audio-permission'),
    openMainWindow: () => invoke('open-main-window'),
    openMultiplayerWindow: () => invoke('open-multiplayer-window'),
    takeUnheardFailure: () => invoke('take-unheard-failure'),
    showOpenDialog: (options: unknown) => invoke('dialog:showOpenDialog', options),
    showSaveDialog: (options: unknown) => invoke('dialog:showSaveDialog', options),
    getPathForFile,
    findInPage: (text: string, options: unknown) => invoke('find-in-page', text, options),
    stopFindInPage: () => invoke('stop-find-in-page'),
  }) as WindowController
}
