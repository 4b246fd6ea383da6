#!/bin/bash
# go.sh FOLDER-OF-ORVANT
O=$1; D=$(mktemp -d); cp -r /tmp/px/t/* $D; cd $D
for p in shop client; do :; done
rm -f srx.err
$O/orvant shop & S=$!
cp -r shop served; mv served/shop.sra served/served.sra; sed -i 's/^global type shop/global type served/; /^event/,$d; /^global conn/d' served/served.sra
$O/orvant --serve served at=127.0.0.1:30388 > log 2>&1 & T=$!
sleep 2
for driver in NamedPipes AppServer; do
for kind in till remote_till; do
P=${kind}_$driver; mkdir -p $P
name=testproxies; [ $driver = AppServer ] && name=served
sed "s/@DRIVER@/$driver/;s/@TILL@/$kind/;s/@NAME@/$name/;s/@PLACE@/$([ $driver = AppServer ] && echo 127.0.0.1:30388)/;s/type client/type $P/" client.sra > $P/$P.sra
cp tell.srf shop/point.srs shop/tone.sru $P
if [ $kind = till ]; then cp shop/till.sru $P; c='tell("create " + String(line.createinstance(counter)))'
else
 mkdir -p g; cp shop/* g; mv g/shop.sra g/g.sra; sed -i 's/global type shop/global type g/' g/g.sra
 sed -i '1a string proxyname = "remote_till"' g/till.sru
 $O/orvant --build $P/remote_till.srx g
 c='counter = create remote_till\ntell("create " + String(counter.SetConnect(line)))'
fi
sed -i "s/@CONNECT@/$c/" $P/$P.sra
timeout 60 $O/orvant $P > $P.out 2>&1
echo "== $P"; [ $kind = till ] && cat $P.out
[ $kind = till ] || diff till_$driver.out $P.out && echo same
done; done
kill $S $T; wait $S $T; cp remote_till_NamedPipes/*.srx /tmp/px/; cd /; rm -rf $D
