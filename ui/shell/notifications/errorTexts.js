/**
 * Texts for errors that mean the same to users as another error. The text of any other error has the key "errors." and the error's name.
 * The linter reads this list, too.
 * @type {Record<string, string | undefined>}
 */
export const errorTexts = {
  // Error codes of the operating system for files, disks and connections
  EACCES: 'errors.NotPermitted',
  EPERM: 'errors.NotPermitted',
  EROFS: 'setup.error.readOnly',
  ENOSPC: 'errors.DiskIsFull',
  EDQUOT: 'errors.DiskIsFull',
  EIO: 'errors.DiskFails',
  EBUSY: 'errors.FileInUse',
  ETXTBSY: 'errors.FileInUse',
  EEXIST: 'errors.FileExists',
  ENOTEMPTY: 'errors.FileExists',
  ENOENT: 'errors.FileGone',
  ENOTDIR: 'errors.FileGone',
  EISDIR: 'errors.FolderGiven',
  ENAMETOOLONG: 'errors.NameTooLong',
  EMFILE: 'errors.TooManyFiles',
  ENFILE: 'errors.TooManyFiles',
  ECONNREFUSED: 'errors.NoNetwork',
  ECONNRESET: 'errors.SocketError',
  EHOSTUNREACH: 'errors.NoNetwork',
  ENETUNREACH: 'errors.NoNetwork',
  ENOTFOUND: 'errors.DNSNotFoundError',
  ETIMEDOUT: 'errors.ConnectTimeoutError',

  // Errors of instances and worlds
  CloneSaveInstanceNotFoundError: 'errors.InstanceNotFoundError',
  CloneSaveSaveNotFoundError: 'errors.FileGone',
  InstanceDeleteNoSave: 'errors.FileGone',
  FilesInUseError: 'filesInUse',
  InstanceExistsError: 'errors.FileExists',
  InstanceLinkSaveNotFoundError: 'errors.FileGone',
  SaveInUseError: 'errors.InstanceInUseError',
  UnreadableSaveError: 'unreadableDrop',
  instanceImportIllegalSave: 'save.importMessage',
  instanceNotFound: 'errors.InstanceNotFoundError',
  launchPreExecuteCommandFailed: 'launchPreExecuteCommandFailed.title',

  // Errors of files and game versions
  CircularDependenciesError: 'errors.BadVersionJson',
  CorruptedVersionJson: 'errors.BadVersionJson',
  FileUnreadableError: 'errors.FileGone',
  ForgeInstallError: 'errors.ZuluNotFoundError',
  InstallDefaultJavaError: 'errors.ZuluNotFoundError',
  MigrationConflictError: 'errors.FileExists',
  MigrationLostError: 'errors.FolderMissingError',
  MissingVersionJson: 'errors.BadVersionJson',
  NoImageError: 'instanceSetting.noImage',
  UnzipFileNotFoundError: 'errors.FileGone',
  migrationInvalidDestiantion: 'dataMigration.failed',
  modrinthSilent: 'modpack.modrinthSilent',
  parseResourceException: 'unreadableDrop',
  requireModpackAFile: 'errors.FolderGiven',

  // Errors of accounts, friends and the user's system
  DeviceCodeExpiredError: 'errors.AuthCodeTimeoutError',
  KeyringError: 'missingKeyring.advice',
  MissingDialogsError: 'missingDialogs.advice',
  PeerTokenError: 'multiplayer.illegalTokenDescription',
  fetchMinecraftProfileFailed: 'loginError.requestFailed',
  // Without a text, pages show the error's message, which names what this build of the launcher lacks.
  loginServiceNotSupported: undefined,
  userAccessTokenExpired: 'login.userRelogin',
}
