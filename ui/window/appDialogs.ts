import { defineAsyncComponent, type Component } from 'vue'
import type { DialogName } from '../shell/dialogs/DialogParameters.ts'

/** Dialogs of the main window by name. Each is loaded when it is first opened. */
export const appDialogs: Partial<Record<DialogName, Component>> = {
  feedback: defineAsyncComponent(() => import('../feedback/AppFeedbackDialog.vue')),
  task: defineAsyncComponent(() => import('../shell/tasks/AppTaskDialog.vue')),
  'update-startup': defineAsyncComponent(() => import('../update/AppUpdateDialog.vue')),
  'add-instance-dialog': defineAsyncComponent(() => import('../create/AppAddInstanceDialog.vue')),
  HomeDropModpackDialog: defineAsyncComponent(() => import('../create/HomeDropModpackDialog.vue')),
  'delete-instance': defineAsyncComponent(() => import('../instance/AppInstanceDeleteDialog.vue')),
  export: defineAsyncComponent(() => import('../export/AppExportDialog.vue')),
  'export-server': defineAsyncComponent(() => import('../server/AppExportServerDialog.vue')),
  'launch-server': defineAsyncComponent(() => import('../server/AppLaunchServerDialog.vue')),
  'share-instance': defineAsyncComponent(() => import('../multiplayer/AppShareInstanceDialog.vue')),
  'migrate-wizard': defineAsyncComponent(() => import('../import/AppMigrateWizardDialog.vue')),
  'choose-version': defineAsyncComponent(() => import('../create/AppChooseVersionDialog.vue')),
  'launch-status': defineAsyncComponent(() => import('../launchDialogs/HomeLaunchStatusDialog.vue')),
  'multi-instance-launch': defineAsyncComponent(() => import('../launchDialogs/HomeLaunchMultiInstanceDialog.vue')),
  'modrinth-login': defineAsyncComponent(() => import('../market/account/AppModrinthLoginDialog.vue')),
  collection: defineAsyncComponent(() => import('../market/account/AppCollectionDialog.vue')),
  'instance-install': defineAsyncComponent(() => import('../instance/files/HomeInstanceInstallDialog.vue')),
  'mod-duplicated': defineAsyncComponent(() => import('../mods/dialogs/ModDuplicatedDialog.vue')),
  'mod-incompatible': defineAsyncComponent(() => import('../mods/dialogs/ModIncompatibileDialog.vue')),
  'open-link': defineAsyncComponent(() => import('../market/text/OpenLinkDialog.vue')),
  log: defineAsyncComponent(() => import('../home/logs/HomeLogDialog.vue')),
}

/** Dialogs that open by themselves, for example when the game crashes. They are loaded at the start. */
export const watchfulDialogs: Component[] = [
  defineAsyncComponent(() => import('../launchDialogs/AppGameExitDialog.vue')),
  defineAsyncComponent(() => import('../launchDialogs/AppLaunchBlockedDialog.vue')),
  defineAsyncComponent(() => import('../launchDialogs/AppInstallSkipDialog.vue')),
]
