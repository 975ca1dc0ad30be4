import type { MessageTable } from './createI18n.ts'

/** Texts that the main process shows itself. All others are in `locales/`. */
export const definedLocales: Record<string, MessageTable> = {
  en: {
    checkUpdate: 'Check Update',
    browseApps: 'Browse Customized Launcher UI',
    makeDesktopShortcut: 'Make Desktop Shortcut',
    showDiagnosis: 'Show Diagnose',
    showLauncher: 'Show Launcher',
    relaunch: 'Relaunch',
    quit: 'Quit',
    title: 'Ostrel',
    task: {
      success: 'One Task Success',
      fail: 'One Task Failed',
      continue: 'View in Launcher',
    },
    update: {
      available: 'New version available: {version}',
      none: 'You have the newest version',
      failed: 'The check for updates failed. Please try again later.',
    },
    installApp: {
      title: 'Open Another Launcher Page',
      message:
        'A link wants to replace the pages of the launcher with those of\n\n{url}\n\n' +
        'They could use your accounts, change your files and start programs. Do you trust this address?',
      cancel: 'Cancel',
      yes: 'Yes',
    },
    urlSuccess: 'Success! Now you can close this window and return to the launcher!',
    urlOld: 'This page is from an earlier sign-in, which is over. Please sign in on the page that the launcher opened last, or begin again in the launcher.',
    autoCloseHint: 'This window will close in {time} seconds',
  },
  'es-ES': {
    checkUpdate: 'Buscar Actualizaciones',
    browseApps: 'Ver otras interfaces del launcher',
    makeDesktopShortcut: 'Crear un acceso directo en el escritorio',
    showDiagnosis: 'Mostrar diagnostico',
    relaunch: 'Relanzar',
    quit: 'Salir',
    task: {
      success: 'Una operación funcionó',
      fail: 'Una operación falló',
      continue: 'Ver en el launcher',
    },
    update: {
      available: 'Nueva versión disponible: {version}',
      none: 'Ya tienes la versión más reciente',
      failed: 'No se pudieron buscar actualizaciones. Inténtalo más tarde.',
    },
    installApp: {
      title: 'Abrir otra página del launcher',
      message:
        'Un enlace quiere sustituir las páginas del launcher por las de\n\n{url}\n\n' +
        'Podrían usar tus cuentas, cambiar tus archivos e iniciar programas. ¿Confías en esta dirección?',
      cancel: 'Cancelar',
      yes: 'Sí',
    },
    urlSuccess: 'Hecho! Ya puedes cerrar la ventana y volver al launcher.',
    urlOld:
      'Esta página es de un inicio de sesión anterior que ya terminó. Inicia sesión en la última página que abrió el launcher, o vuelve a empezar en el launcher.',
  },
  ru: {
    checkUpdate: 'Проверить обновления',
    browseApps: 'Другие интерфейсы лаунчера',
    makeDesktopShortcut: 'Создать ярлык на рабочем столе',
    showDiagnosis: 'Показать диагностику',
    showLauncher: 'Показать лаунчер',
    relaunch: 'Перезапуск',
    quit: 'Выход',
    title: 'Ostrel',
    task: {
      success: 'Одна задача выполнена',
      fail: 'Одна задача не выполнена',
      continue: 'Посмотреть в лаунчере',
    },
    update: {
      available: 'Доступна новая версия: {version}',
      none: 'У вас последняя версия',
      failed: 'Не удалось проверить обновления. Попробуйте позже.',
    },
    installApp: {
      title: 'Открыть другую страницу лаунчера',
      message:
        'Ссылка хочет заменить страницы лаунчера страницами с адреса\n\n{url}\n\n' +
        'Они смогут пользоваться вашими аккаунтами, изменять файлы и запускать программы. Вы доверяете этому адресу?',
      cancel: 'Отмена',
      yes: 'Да',
    },
    urlSuccess: 'Готово ! Можете закрыть это окно и вернуться к лаунчеру.',
    urlOld:
      'Эта страница осталась от прежнего входа, который уже завершён. Войдите на странице, которую лаунчер открыл последней, или начните вход в лаунчере заново.',
  },
  'zh-CN': {
    checkUpdate: '检查更新',
    browseApps: '浏览其他启动器界面',
    makeDesktopShortcut: '创建桌面快捷方式',
    showDiagnosis: '显示 Debug 信息',
    showLauncher: '显示启动器',
    relaunch: '重启启动器',
    quit: '退出',
    title: 'Ostrel',
    task: {
      success: '有一个任务成功完成了',
      fail: '有一个任务失败了',
      continue: '在启动器中查看',
    },
    update: {
      available: '有新版本：{version}',
      none: '已是最新版本',
      failed: '检查更新失败，请稍后再试',
    },
    installApp: {
      title: '打开其他启动器页面',
      message: '一个链接想用以下地址的页面替换启动器的界面：\n\n{url}\n\n这些页面可以使用你的账户、修改你的文件并启动程序。你信任此地址吗？',
      cancel: '取消',
      yes: '允许',
    },
    urlSuccess: '验证成功！现在你可以关掉这个窗口回到启动器了',
    urlOld: '此页面属于之前的登录，该登录已经结束。请在启动器最近打开的页面上登录，或回到启动器重新开始。',
    autoCloseHint: '本窗口将在 {time} 秒后自动关闭',
  },
}
