/** Types of NAT, from the easiest to the hardest for connections. */
export const NAT_KINDS: { value: string; icon: string; color?: string; text: string }[] = [
  { value: 'Open Internet', icon: 'public', color: 'success', text: 'natType.openInternet' },
  { value: 'Full Cone', icon: 'gpp_good', color: 'success', text: 'natType.fullCone' },
  { value: 'Restrict NAT', icon: 'shield', color: 'warning', text: 'natType.restrictNat' },
  { value: 'Restrict Port NAT', icon: 'security', color: 'warning', text: 'natType.restrictPortNat' },
  { value: 'Symmetric UDP Firewall', icon: 'gpp_bad', color: 'error', text: 'natType.symmetricUDPFirewall' },
  { value: 'Symmetric NAT', icon: 'swap_horiz', color: 'error', text: 'natType.symmetricNat' },
  { value: 'Blocked', icon: 'block', color: 'error', text: 'natType.blocked' },
  { value: 'Unknown', icon: 'help', text: 'natType.unknown' },
]
