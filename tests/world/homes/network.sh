# Creates two homes with a router each, and a virtual internet between them, in their own network namespaces. They end when this
# script's stdin is closed.
set -e
for program in ip nft miniupnpd turnserver; do
  command -v $program > /dev/null || { echo "There is no $program." >&2; exit 1; }
done
mount --make-rprivate /
mount -t tmpfs none /run
mkdir /run/netns

cat > /run/hosts <<END
127.0.0.1 localhost
9.0.0.1 stun.l.google.com
9.0.0.2 stun.cloudflare.com stun.miwifi.com
END
mount --bind /run/hosts /etc/hosts

touch /run/netns/internet
mount --bind /proc/self/ns/net /run/netns/internet
ip link set lo up
ip link add internet type bridge
ip addr add 9.0.0.1/24 dev internet
ip addr add 9.0.0.2/24 dev internet
ip link set internet up
# Without a default route, the TURN server below does not respond.
ip route add default dev internet

for number in 11 12; do
  home=home$number router=router$number
  ip netns add $home
  ip netns add $router
  ip link add $home up master internet type veth peer outside netns $router
  ip -n $router addr add 9.0.0.$number/24 dev outside
  ip -n $router link set outside up
  ip -n $router route add default via 9.0.0.1
  ip -n $router route add blackhole 192.168.0.0/16
  ip -n $router link add inside up type veth peer eth0 netns $home
  ip -n $router addr add 192.168.$number.1/24 dev inside
  ip netns exec $router sh -c 'echo 1 > /proc/sys/net/ipv4/ip_forward'
  ip -n $home addr add 192.168.$number.2/24 dev eth0
  ip -n $home link set lo up
  ip -n $home link set eth0 up
  ip -n $home route add default via 192.168.$number.1
done

# This server also responds to STUN requests for the launcher's public address.
turnserver -n --no-tls --no-dtls --no-cli --listening-port 3478 --alt-listening-port 19302 \
  --listening-ip 9.0.0.1 --listening-ip 9.0.0.2 --relay-ip 9.0.0.1 --lt-cred-mech --user player:password --realm relay \
  --userdb /run/relay.db --pidfile /run/relay.pid --log-file /run/relay.log --no-stdout-log 2> /run/relay.errors &
until ss -uln | grep -q 9.0.0.2:19302; do
  kill -0 $! || { cat /run/relay.errors >&2; exit 1; }
  sleep 0.05
done

# `/proc/self/stat` contains the script's process id outside of the namespace.
read -r process rest < /proc/self/stat
echo "$process"
cat
